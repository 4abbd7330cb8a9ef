// Points in time as a part of file names.
#pragma once

#include <string>

#include "platform/base/time.h"

// "2017-12-14_10_19_26", in local time.
std::string FormatLocalTime(base::Time time);
