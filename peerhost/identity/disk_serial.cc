#include "peerhost/identity/disk_serial.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace {

constexpr std::string_view kSpace = " \t\n";

bool IsPrintable(char c) { return c >= ' ' && c <= '~'; }

std::string SwapPairs(std::string bytes) {
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) std::swap(bytes[i], bytes[i + 1]);
  return bytes;
}

// White space counts as the digit 0, and a last single digit doesn't count.
std::optional<std::string> DecodePrintableHex(std::string_view text) {
  std::string digits(text);
  std::ranges::replace_if(
      digits, [](char c) { return kSpace.find(c) != kSpace.npos; }, '0');
  if (digits.size() % 2 != 0) digits += '0';
  std::vector<uint8_t> decoded;
  if (!base::HexStringToBytes(digits, &decoded)) return std::nullopt;
  const std::string bytes(decoded.begin(), decoded.begin() + text.size() / 2);
  if (!std::ranges::all_of(bytes, [](char c) { return c == 0 || IsPrintable(c); })) {
    return std::nullopt;
  }
  return bytes.substr(0, bytes.find('\0'));
}

}  // namespace

std::wstring DecodeSerialKindA(std::string_view reported) {
  std::vector<uint8_t> bytes;
  if (reported.size() % 4 != 0 || !base::HexStringToBytes(reported, &bytes)) return {};
  std::wstring serial;
  for (size_t i = 0; i < bytes.size(); i += 2) {
    for (uint8_t byte : {bytes[i + 1], bytes[i]}) {
      if (byte != 0 && byte != ' ') serial += static_cast<wchar_t>(byte);
    }
  }
  return serial;
}

std::wstring DecodeSerialKindB(std::string_view reported) {
  const std::string_view plain = std::ranges::all_of(reported, &IsPrintable) ? reported : "";
  const std::string decoded = DecodePrintableHex(reported).value_or(std::string(plain));
  // The two swaps don't undo each other when an odd number of blanks goes between them.
  const std::string trimmed = base::TrimString(SwapPairs(decoded), kSpace);
  return base::UTF8ToWide(base::TrimString(SwapPairs(trimmed), " "));
}
