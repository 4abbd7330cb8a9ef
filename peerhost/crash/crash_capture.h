// The report of one crash.
#pragma once

#include <functional>
#include <string>

#include "peerhost/crash/crash_record.h"

namespace crash {

// Runs in the reporter.
class CrashCapture {
 public:
  // Gets the file name of the crashing module in lower case; empty for a fault outside all.
  using Notifier = std::function<void(const std::wstring& module)>;

  CrashCapture(const CrashRecord& record, Notifier notifier)
      : record_(record), notifier_(std::move(notifier)) {}

  // Writes the dump into the data folder, counts the crash, calls the notifier, and has
  // faultmail upload the dump when "net_option.json" allows it. A step that fails is
  // skipped. False, with nothing done, when no frame of the stack lies in a module.
  bool Run() const;

 private:
  const CrashRecord& record_;
  const Notifier notifier_;
};

}  // namespace crash
