// The scripted core's own thread, from which all its notices come.
//
// A test raises one with ServiceProcess::Raise, which writes a line into the FIFO
// CORE_NOTICES: a JSON object whose members are notices, each with an object of values.
//   {"key": {"id": 8, "bytes": "CD02"}}
#pragma once

#include <functional>
#include <string>

#include "platform/base/callback.h"
#include "platform/base/time.h"
#include "platform/base/values.h"

namespace scripted {

// It runs from the making of the network object to its Stop, which waits for what is due
// and drops all functions that it holds.
void StartNoticeThread();
void StopNoticeThread();

// These are for any thread, and do nothing once it has stopped.
void PostNotice(const base::Closure& notice, base::TimeDelta delay = {});
// Says what the notice of that name does. A later function replaces an earlier one, so that
// an object passes on each callback as it is given, and needs no lock for it.
using NoticeFn = std::function<void(const base::DictionaryValue& values)>;
void DefineNotice(const std::string& name, NoticeFn raise);
// As a test would.
void RaiseNotice(const std::string& name, const base::DictionaryValue& values = {});

}  // namespace scripted
