/*
 * Splits, trims, compares and changes case in templates that the narrow and wide functions share.
 * Case covers the ASCII letters alone, so neither the locale nor the bytes of other UTF-8
 * characters matter. The two printf functions differ: the narrow one measures before it writes,
 * the wide one tries larger and larger buffers.
 */
#include "platform/base/strings.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cwchar>

namespace base {
namespace {

// N separators make N + 1 parts: "a,,b" gives "a", "" and "b", and "a," gives "a" and "".
template <class Char>
std::vector<std::basic_string<Char>> Split(std::basic_string_view<Char> text, Char separator) {
  std::vector<std::basic_string<Char>> parts;
  if (text.empty()) return parts;
  for (size_t begin = 0;;) {
    size_t end = text.find(separator, begin);
    // Without another separator `end` is npos, and substr cuts the huge count down to the rest.
    // After a final separator `begin` equals the size, which substr allows.
    parts.emplace_back(text.substr(begin, end - begin));
    if (end == text.npos) return parts;
    begin = end + 1;
  }
}

template <class Char>
std::basic_string<Char> Trim(std::basic_string_view<Char> text,
                             std::basic_string_view<Char> characters) {
  size_t begin = text.find_first_not_of(characters);
  if (begin == text.npos) return {};
  return std::basic_string<Char>(text.substr(begin, text.find_last_not_of(characters) - begin + 1));
}

template <class Char>
Char Lower(Char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<Char>(c + ('a' - 'A')) : c;
}

template <class Char>
Char Upper(Char c) {
  return c >= 'a' && c <= 'z' ? static_cast<Char>(c - ('a' - 'A')) : c;
}

template <class Char, class Convert>
std::basic_string<Char> Converted(std::basic_string_view<Char> text, Convert convert) {
  std::basic_string<Char> result(text);
  std::transform(result.begin(), result.end(), result.begin(), convert);
  return result;
}

template <class Char>
int Compare(std::basic_string_view<Char> a, std::basic_string_view<Char> b) {
  size_t common = std::min(a.size(), b.size());
  for (size_t i = 0; i < common; ++i) {
    Char x = Lower(a[i]);
    Char y = Lower(b[i]);
    if (x != y) return x < y ? -1 : 1;
  }
  // With no difference in the common part the shorter text comes first: "ab" before "ABC".
  return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

}  // namespace

std::string StringPrintf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  va_list again;
  // The measuring call uses up its argument list, so the second call needs a copy.
  va_copy(again, arguments);
  int length = std::vsnprintf(nullptr, 0, format, arguments);
  va_end(arguments);
  std::string text(std::max(length, 0), '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  return text;
}

std::wstring StringPrintf(const wchar_t* format, ...) {
  // The wide function doesn't tell the length that it needs.
  std::wstring text(256, L'\0');
  for (;;) {
    // Each try has to start the list afresh.
    va_list arguments;
    va_start(arguments, format);
    int length = std::vswprintf(text.data(), text.size(), format, arguments);
    va_end(arguments);
    if (length >= 0) {
      text.resize(length);
      return text;
    }
    // Failure looks the same for a small buffer and for text that can't be converted. Growing from
    // 256 by fours up to 2^24 characters bounds the tries; after that the result is empty.
    if (text.size() >= (1 << 24)) return {};
    text.resize(text.size() * 4);
  }
}

std::vector<std::string> SplitString(std::string_view text, char separator) {
  return Split(text, separator);
}
std::vector<std::wstring> SplitString(std::wstring_view text, wchar_t separator) {
  return Split(text, separator);
}

std::string TrimString(std::string_view text, std::string_view characters) {
  return Trim(text, characters);
}
std::wstring TrimString(std::wstring_view text, std::wstring_view characters) {
  return Trim(text, characters);
}
std::string TrimWhitespace(std::string_view text) { return TrimString(text, " \t\r\n\v\f"); }
// Adds the next-line, no-break and ideographic spaces. The narrow list can't have them, as bytes
// 85 and A0 occur inside other UTF-8 characters.
std::wstring TrimWhitespace(std::wstring_view text) {
  return TrimString(text, L" \t\r\n\v\f\x85\xA0\x3000");
}

std::string ToLowerASCII(std::string_view text) { return Converted(text, Lower<char>); }
std::wstring ToLowerASCII(std::wstring_view text) { return Converted(text, Lower<wchar_t>); }
std::string ToUpperASCII(std::string_view text) { return Converted(text, Upper<char>); }
std::wstring ToUpperASCII(std::wstring_view text) { return Converted(text, Upper<wchar_t>); }

int CompareIgnoreCase(std::string_view a, std::string_view b) { return Compare(a, b); }
int CompareIgnoreCase(std::wstring_view a, std::wstring_view b) { return Compare(a, b); }

// On a mismatch it goes back to the last star and lets that take one more character. For "aab" and
// "*ab", the star first takes nothing, "b" fails against the second "a", and with one "a" taken
// the rest fits. Earlier stars need no retry.
bool MatchesPattern(std::wstring_view text, std::wstring_view pattern) {
  size_t t = 0;
  size_t p = 0;
  size_t star = pattern.npos;  // the last one met, and where its text began
  size_t star_text = 0;
  while (t < text.size()) {
    // Tested before the plain comparison, or a "*" in the text would use up the star.
    if (p < pattern.size() && pattern[p] == L'*') {
      star = p++;
      star_text = t;
    } else if (p < pattern.size() && (pattern[p] == L'?' || Lower(pattern[p]) == Lower(text[t]))) {
      ++p;
      ++t;
    } else if (star != pattern.npos) {
      p = star + 1;
      t = ++star_text;
    } else {
      return false;
    }
  }
  // The text is used up, so only stars may remain in the pattern.
  return pattern.find_first_not_of(L'*', p) == pattern.npos;
}

}  // namespace base
