#include "setupaid/frame/text_conversions.h"

#include "platform/base/encodings.h"
#include "platform/base/md5.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace setupaid {

std::wstring UrlEncodeAnsi(std::wstring_view text) {
  std::string encoded;
  for (const char c : base::WideToUTF8(text)) {
    if ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
        std::string_view("-._~").find(c) != std::string_view::npos) {
      encoded += c;
    } else {
      encoded += c == ' ' ? "+" : '%' + base::HexEncode(&c, 1);
    }
  }
  return base::UTF8ToWide(encoded);
}

std::wstring Md5Hex(std::wstring_view text) {
  return base::UTF8ToWide(base::ToUpperASCII(base::MD5String(base::WideToUTF8(text))));
}

}  // namespace setupaid
