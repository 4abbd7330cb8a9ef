/*
 * Makes the text of a UUID from 16 random bytes.
 */
#include "platform/base/guid.h"

#include "platform/base/numbers.h"

namespace base {

std::string GenerateGUID() {
  uint8_t bytes[16];
  RandBytes(bytes, sizeof(bytes));
  bytes[6] = (bytes[6] & 0x0F) | 0x40;  // the version
  bytes[8] = (bytes[8] & 0x3F) | 0x80;  // the variant
  std::string text = HexEncode(bytes, sizeof(bytes));
  // Each place counts the dashes before it: 8 digits, a dash and 4 digits make 13.
  for (size_t dash : {8, 13, 18, 23}) text.insert(dash, 1, '-');
  return text;
}

}  // namespace base
