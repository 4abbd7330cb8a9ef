// Small work on text: formats, pieces, case.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace base {

// printf into a string. Keep the two kinds of text apart: %s takes narrow text
// in a narrow format; wide text goes through WideToUTF8 first.
std::string StringPrintf(const char* format, ...) __attribute__((format(printf, 1, 2)));
// Here %ls takes wide text; narrow text goes through UTF8ToWide first.
std::wstring StringPrintf(const wchar_t* format, ...);

// The parts between single separators, blank ones too. An empty text has none.
std::vector<std::string> SplitString(std::string_view text, char separator);
std::vector<std::wstring> SplitString(std::wstring_view text, wchar_t separator);

// Without the characters named, at both ends.
std::string TrimString(std::string_view text, std::string_view characters);
std::wstring TrimString(std::wstring_view text, std::wstring_view characters);
std::string TrimWhitespace(std::string_view text);
std::wstring TrimWhitespace(std::wstring_view text);

// a to z and A to Z only; everything else stays.
std::string ToLowerASCII(std::string_view text);
std::wstring ToLowerASCII(std::wstring_view text);
std::string ToUpperASCII(std::string_view text);
std::wstring ToUpperASCII(std::wstring_view text);
int CompareIgnoreCase(std::string_view a, std::string_view b);
int CompareIgnoreCase(std::wstring_view a, std::wstring_view b);
inline bool EqualsIgnoreCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareIgnoreCase(a, b) == 0;
}
inline bool EqualsIgnoreCase(std::wstring_view a, std::wstring_view b) {
  return a.size() == b.size() && CompareIgnoreCase(a, b) == 0;
}

// Shell patterns: * for any text, ? for one character; case doesn't count.
bool MatchesPattern(std::wstring_view text, std::wstring_view pattern);

}  // namespace base
