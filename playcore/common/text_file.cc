#include "playcore/common/text_file.h"

#include <string_view>

#include "common/gbk.h"
#include "platform/base/files.h"
#include "platform/base/utf16.h"

namespace playcore {
namespace {

// Without a mark UTF-16 gives itself away by its simple characters, whose second
// byte is 0. Zeros that only fill up the end of a narrow text don't count.
bool LooksLikeUTF16(std::string_view bytes) {
  size_t zero = bytes.find('\0');
  return zero != bytes.npos && zero % 2 == 1 && bytes.find_first_not_of('\0', zero) != bytes.npos;
}

// Up to the first zero.
std::wstring DecodeUTF16(std::string_view bytes) {
  const std::wstring text = base::UTF16LEToWide(bytes);
  return text.substr(0, text.find(L'\0'));
}

// Without the character at the end whose last bytes are missing.
std::string_view WholeCharacters(std::string_view text) {
  for (size_t back = 1; back <= 3 && back <= text.size(); ++back) {
    auto byte = static_cast<uint8_t>(text[text.size() - back]);
    if (byte < 0x80) break;
    if (byte < 0xC0) continue;
    size_t length = byte >= 0xF0 ? 4 : byte >= 0xE0 ? 3 : 2;
    return back < length ? text.substr(0, text.size() - back) : text;
  }
  return text;
}

}  // namespace

std::wstring ReadTextFile(const base::FilePath& path) {
  std::string contents;
  return base::ReadFileToString(path, &contents) ? DecodeTextFile(contents) : L"";
}

std::wstring DecodeTextFile(std::string_view bytes) {
  if (bytes.size() <= 2) return {};
  if (bytes.starts_with("\xFF\xFE")) return DecodeUTF16(bytes.substr(2));
  const bool is_marked = bytes.starts_with("\xEF\xBB\xBF");
  if (!is_marked && LooksLikeUTF16(bytes)) return DecodeUTF16(bytes);
  std::string_view text = bytes.substr(0, bytes.find('\0'));
  if (is_marked) return base::UTF8ToWide(text.substr(3));
  return base::IsStringUTF8(WholeCharacters(text)) ? base::UTF8ToWide(text) : zenmo::FromGbk(text);
}

}  // namespace playcore
