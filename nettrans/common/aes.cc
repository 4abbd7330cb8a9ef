#include "nettrans/common/aes.h"

#include <openssl/evp.h>

#include <climits>
#include <memory>

#include "platform/base/openssl_lifetime.h"

namespace zenmo_network::detail {
namespace {

constexpr size_t kBlock = 16;

bool Run(std::string_view key, std::string_view vector, std::string_view in, std::string* out,
         bool encrypt) {
  if (key.size() != kBlock || vector.size() != kBlock || in.size() > INT_MAX - kBlock) return false;
  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                          EVP_CIPHER_CTX_free);
  auto bytes = [](const auto& text) { return reinterpret_cast<const unsigned char*>(text.data()); };
  std::string result(in.size() + kBlock, '\0');
  auto* written = reinterpret_cast<unsigned char*>(result.data());
  int length = 0;
  int last = 0;
  if (!context ||
      !EVP_CipherInit_ex(context.get(), EVP_aes_128_cbc(), nullptr, bytes(key), bytes(vector),
                         encrypt) ||
      !EVP_CipherUpdate(context.get(), written, &length, bytes(in), static_cast<int>(in.size())) ||
      !EVP_CipherFinal_ex(context.get(), written + length, &last)) {
    return false;
  }
  result.resize(length + last);
  *out = std::move(result);
  return true;
}

}  // namespace

bool AesEncrypt(std::string_view key, std::string_view vector, std::string_view plain,
                std::string* cipher) {
  return Run(key, vector, plain, cipher, true);
}

bool AesDecrypt(std::string_view key, std::string_view vector, std::string_view cipher,
                std::string* plain) {
  return Run(key, vector, cipher, plain, false);
}

}  // namespace zenmo_network::detail
