// Narrow text for what is older than UTF-8: proxies and drivers. Characters
// that the code page lacks become "?".
#pragma once

#include <string>
#include <string_view>

#include "platform/base/encodings.h"

namespace playcore {

inline constexpr int kChineseCodePage = 936;

inline std::string WideToNarrowChs(std::wstring_view text) {
  return base::SysWideToMultiByte(text, kChineseCodePage);
}
inline std::wstring NarrowToWideChs(std::string_view text) {
  return base::SysMultiByteToWide(text, kChineseCodePage);
}

}  // namespace playcore
