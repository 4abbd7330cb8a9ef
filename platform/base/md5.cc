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

MD5::MD5() : context_(EVP_MD_CTX_new()) {
  EVP_DigestInit_ex(static_cast<EVP_MD_CTX*>(context_.get()), EVP_md5(), nullptr);
}

void MD5::Update(const void* data, size_t length) {
  EVP_DigestUpdate(static_cast<EVP_MD_CTX*>(context_.get()), data, length);
}

MD5Digest MD5::Final() {
  MD5Digest digest;
  EVP_DigestFinal_ex(static_cast<EVP_MD_CTX*>(context_.get()), digest.a, nullptr);
  return digest;
}

void MD5::Free::operator()(void* context) const {
  EVP_MD_CTX_free(static_cast<EVP_MD_CTX*>(context));
}

}  // namespace base
