/*
 * Moves UTF-16 text between raw bytes and wide strings by way of a string of 16-bit units.
 */
#include "platform/base/utf16.h"

#include <bit>

#include "platform/base/encodings.h"

namespace base {

// Units are copied as they lie in memory, which is low byte first only here.
static_assert(std::endian::native == std::endian::little);

std::wstring UTF16LEToWide(std::string_view bytes) {
  std::u16string units(bytes.size() / 2, u'\0');
  // Copied, not cast in place, since the bytes may lie at an odd address.
  bytes.copy(reinterpret_cast<char*>(units.data()), 2 * units.size());
  return UTF16ToWide(units);
}

std::string WideToUTF16LE(std::wstring_view text) {
  const std::u16string units = WideToUTF16(text);
  return std::string(reinterpret_cast<const char*>(units.data()), 2 * units.size());
}

}  // namespace base
