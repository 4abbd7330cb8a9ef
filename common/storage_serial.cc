#include "common/storage_serial.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "platform/base/numbers.h"

namespace zenmo {
namespace {

// White space counts as the digit 0, and a last single digit doesn't count.
std::optional<std::string> DecodePairs(std::string_view text) {
  std::string digits(text);
  std::ranges::replace_if(
      digits, [](char c) { return kSerialSpace.find(c) != kSerialSpace.npos; }, '0');
  if (digits.size() % 2 != 0) digits += '0';
  std::vector<uint8_t> decoded;
  if (!base::HexStringToBytes(digits, &decoded)) return std::nullopt;
  return std::string(decoded.begin(), decoded.begin() + text.size() / 2);
}

}  // namespace

std::string DecodeHexSerial(std::string_view reported, bool (*is_printable)(char)) {
  const std::optional<std::string> bytes = DecodePairs(reported);
  if (bytes && std::ranges::all_of(*bytes, [&](char c) { return c == 0 || is_printable(c); })) {
    return bytes->substr(0, bytes->find('\0'));
  }
  return std::string(std::ranges::all_of(reported, is_printable) ? reported : "");
}

std::string SwapPairs(std::string bytes) {
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) std::swap(bytes[i], bytes[i + 1]);
  return bytes;
}

}  // namespace zenmo
