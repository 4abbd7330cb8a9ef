#include "platform/base/md5.h"

#include <openssl/evp.h>

#include "platform/base/numbers.h"
#include "platform/base/openssl_lifetime.h"
#include "platform/base/strings.h"

namespace base {

void MD5Sum(const void* data, size_t length, MD5Digest* digest) {
  EVP_Digest(data, length, digest->a, nullptr, EVP_md5(), nullptr);
}

std::string MD5DigestToBase16(const MD5Digest& digest) {
  return ToLowerASCII(HexEncode(digest.a, sizeof(digest.a)));
}

std::string MD5String(std::string_view text) {
  MD5Digest digest;
  MD5Sum(text.data(), text.size(), &digest);
  return MD5DigestToBase16(digest);
}

}  // namespace base
