#include "platform/base/encodings.h"

#include <iconv.h>

#include <cerrno>

namespace base {
namespace {

constexpr char32_t kReplacement = 0xFFFD;
constexpr char32_t kEscapedByte = 0xDC00;

bool IsSurrogate(char32_t c) { return c >= 0xD800 && c < 0xE000; }

// Reads one code point at `*at` and moves behind it; false for a malformed
// one, of which it skips the first byte.
bool ReadUTF8(std::string_view text, size_t* at, char32_t* out) {
  auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
  unsigned char lead = byte((*at)++);
  if (lead < 0x80) {
    *out = lead;
    return true;
  }
  int more = lead >= 0xF0 && lead < 0xF5   ? 3
             : lead >= 0xE0 && lead < 0xF0 ? 2
             : lead >= 0xC2 && lead < 0xE0 ? 1
                                           : 0;
  if (more == 0 || *at + more > text.size()) return false;
  char32_t c = lead & (0x3F >> more);
  for (int i = 0; i < more; ++i) {
    if ((byte(*at + i) & 0xC0) != 0x80) return false;
    c = c << 6 | (byte(*at + i) & 0x3F);
  }
  static constexpr char32_t kLowest[] = {0, 0x80, 0x800, 0x10000};
  if (c < kLowest[more] || c > 0x10FFFF || IsSurrogate(c)) return false;
  *at += more;
  *out = c;
  return true;
}

void AppendUTF8(char32_t c, std::string* out) {
  if (c > 0x10FFFF || IsSurrogate(c)) c = kReplacement;
  if (c < 0x80) {
    out->push_back(static_cast<char>(c));
    return;
  }
  int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  static constexpr unsigned char kLead[] = {0, 0xC0, 0xE0, 0xF0};
  out->push_back(static_cast<char>(kLead[more] | c >> (6 * more)));
  while (more-- > 0) out->push_back(static_cast<char>(0x80 | (c >> (6 * more) & 0x3F)));
}

// Characters of the code page are converted one by one around bad ones, which
// become `replacement`.
std::string Convert(const char* to, const char* from, std::string_view text, size_t unit,
                    std::string_view replacement) {
  iconv_t converter = iconv_open(to, from);
  if (converter == reinterpret_cast<iconv_t>(-1)) return {};
  std::string result;
  char* in = const_cast<char*>(text.data());
  size_t in_left = text.size();
  while (in_left > 0) {
    char buffer[1024];
    char* out = buffer;
    size_t out_left = sizeof(buffer);
    size_t done = iconv(converter, &in, &in_left, &out, &out_left);
    int error = done == static_cast<size_t>(-1) ? errno : 0;
    result.append(buffer, out - buffer);
    if (error == EILSEQ || error == EINVAL) {
      result.append(replacement);
      size_t skipped = std::min(unit, in_left);
      in += skipped;
      in_left -= skipped;
    }
  }
  iconv_close(converter);
  return result;
}

std::string PageName(int code_page) {
  // iconv doesn't know these two by their numbers.
  if (code_page == 20127) return "ASCII";
  if (code_page == 28591) return "ISO-8859-1";
  return "CP" + std::to_string(code_page);
}

}  // namespace

std::wstring UTF8ToWide(std::string_view text) {
  std::wstring result;
  result.reserve(text.size());
  for (size_t at = 0; at < text.size();) {
    char32_t c;
    result.push_back(static_cast<wchar_t>(ReadUTF8(text, &at, &c) ? c : kReplacement));
  }
  return result;
}

std::string WideToUTF8(std::wstring_view text) {
  std::string result;
  result.reserve(text.size());
  for (wchar_t c : text) AppendUTF8(static_cast<char32_t>(c), &result);
  return result;
}

std::wstring FileNameToWide(std::string_view name) {
  std::wstring result;
  for (size_t at = 0; at < name.size();) {
    char32_t c = kEscapedByte + static_cast<unsigned char>(name[at]);
    ReadUTF8(name, &at, &c);
    result.push_back(static_cast<wchar_t>(c));
  }
  return result;
}

std::string WideToFileName(std::wstring_view name) {
  std::string result;
  for (const char32_t c : name) {
    if (c >= kEscapedByte + 0x80 && c <= kEscapedByte + 0xFF) {
      result.push_back(static_cast<char>(c - kEscapedByte));
    } else {
      AppendUTF8(c, &result);
    }
  }
  return result;
}

std::wstring UTF16ToWide(std::u16string_view text) {
  std::wstring result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    char32_t c = text[i];
    if (c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 &&
        text[i + 1] < 0xE000) {
      c = 0x10000 + ((c - 0xD800) << 10) + (text[++i] - 0xDC00);
    }
    result.push_back(static_cast<wchar_t>(IsSurrogate(c) ? kReplacement : c));
  }
  return result;
}

std::u16string WideToUTF16(std::wstring_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (wchar_t wide : text) {
    char32_t c = static_cast<char32_t>(wide);
    if (c > 0x10FFFF || IsSurrogate(c)) c = kReplacement;
    if (c >= 0x10000) {
      result.push_back(static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10)));
      result.push_back(static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF)));
    } else {
      result.push_back(static_cast<char16_t>(c));
    }
  }
  return result;
}

bool IsStringUTF8(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    char32_t c;
    if (!ReadUTF8(text, &at, &c)) return false;
  }
  return true;
}

std::wstring SysMultiByteToWide(std::string_view text, int code_page) {
  if (code_page == kSystemCodePage) code_page = IsStringUTF8(text) ? 65001 : 936;
  if (code_page == 65001) return UTF8ToWide(text);
  return UTF8ToWide(Convert("UTF-8", PageName(code_page).c_str(), text, 1, "\xEF\xBF\xBD"));
}

std::string SysWideToMultiByte(std::wstring_view text, int code_page) {
  if (code_page == kSystemCodePage || code_page == 65001) return WideToUTF8(text);
  std::string_view bytes(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(wchar_t));
  return Convert(PageName(code_page).c_str(), "WCHAR_T", bytes, sizeof(wchar_t), "?");
}

}  // namespace base
