/*
 * Decodes hexadecimal text into an MD5 digest, which is written only once the text has parsed and
 * its byte count fits.
 */
#include "common/hash_text.h"

#include <algorithm>

#include "platform/base/encodings.h"
#include "platform/base/numbers.h"

namespace zenmo {

bool ParseHashText(std::string_view text, base::MD5Digest* hash) {
  std::vector<uint8_t> bytes;
  if (!base::HexStringToBytes(text, &bytes) || bytes.size() != sizeof(hash->a)) return false;
  std::copy(bytes.begin(), bytes.end(), hash->a);
  return true;
}

bool ParseHashText(std::wstring_view text, base::MD5Digest* hash) {
  return ParseHashText(base::WideToUTF8(text), hash);
}

}  // namespace zenmo
