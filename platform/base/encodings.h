// Text between wide, UTF-8, UTF-16 and the code pages.
//
// Wide text holds one code point a unit. A bad byte or unit becomes U+FFFD and
// never fails the text.
#pragma once

#include <string>
#include <string_view>

namespace base {

std::wstring UTF8ToWide(std::string_view text);
std::string WideToUTF8(std::wstring_view text);
std::wstring UTF16ToWide(std::u16string_view text);
std::u16string WideToUTF16(std::wstring_view text);

// For names of files, which may hold any bytes: one that is no UTF-8 becomes a lone
// surrogate, U+DC80 to U+DCFF, and that becomes the byte again.
std::wstring FileNameToWide(std::string_view name);
std::string WideToFileName(std::wstring_view name);

// Complete and well formed, up to U+10FFFF.
bool IsStringUTF8(std::string_view text);

// Text of unknown origin: valid UTF-8 is UTF-8, anything else code page 936.
inline constexpr int kSystemCodePage = 0;
// A code page by its number; 65001 is UTF-8. Characters that it lacks become "?".
std::wstring SysMultiByteToWide(std::string_view text, int code_page);
std::string SysWideToMultiByte(std::wstring_view text, int code_page);

inline std::wstring SysNativeMBToWide(std::string_view text) {
  return SysMultiByteToWide(text, kSystemCodePage);
}

}  // namespace base
