// Text in code page 936, as servers, peers and old files hold it. Characters that it
// lacks become "?".
#pragma once

#include "platform/base/encodings.h"

namespace zenmo {

inline std::string ToGbk(std::wstring_view text) { return base::SysWideToMultiByte(text, 936); }
inline std::wstring FromGbk(std::string_view text) { return base::SysMultiByteToWide(text, 936); }

}  // namespace zenmo
