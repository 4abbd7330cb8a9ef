// MD5 hashes written as text: in file names, tags and replies of services.
#pragma once

#include <string_view>

#include "platform/base/md5.h"

namespace zenmo {

// Exactly 32 hexadecimal digits in either case. False for any other text,
// which leaves `hash` alone.
bool ParseHashText(std::string_view text, base::MD5Digest* hash);
bool ParseHashText(std::wstring_view text, base::MD5Digest* hash);

}  // namespace zenmo
