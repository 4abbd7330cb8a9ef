// CORE_LOG(INFO) << "text": a line that begins with the name of its thread.
#pragma once

#include "platform/base/logging.h"
#include "platform/base/thread.h"

#define CORE_LOG(severity) LOG(severity) << base::CurrentThreadName() << ' '
