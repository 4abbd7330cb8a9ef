// HTTP_LOG << "text": a line of information that begins with the name of its thread.
#pragma once

#include "platform/base/logging.h"
#include "platform/base/thread.h"

#define HTTP_LOG LOG(INFO) << base::CurrentThreadName() << ' '
