// The RSA calls below are the library's low-level ones.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "peerhost/net_detect/login_crypto.h"

#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include <memory>

#include "common/des.h"
#include "platform/base/numbers.h"
#include "platform/base/openssl_lifetime.h"

namespace {

// Rejects nothing: other characters count as some digit, and a single last one as
// the high half of its byte.
std::string HexToByteString(std::string_view text) {
  const auto value = [](unsigned char c) {
    if (c < 0x20 || c >= 0x80) return int{c};
    return c - (c < 0x40 ? 48 : c < 0x60 ? 55 : 87);
  };
  std::string bytes;
  for (size_t i = 0; i < text.size(); i += 2) {
    const int low = i + 1 < text.size() ? value(text[i + 1]) : 0;
    bytes.push_back(static_cast<char>(value(text[i]) * 16 + low));
  }
  return bytes;
}

}  // namespace

std::string DesCbcDecryptHex(std::string_view text) {
  const auto key = zenmo::GetDesSetting("LOGIN_DES_KEY");
  const auto vector = zenmo::GetDesSetting("LOGIN_DES_VECTOR");
  return key && vector ? zenmo::DesCbcDecrypt(*key, *vector, HexToByteString(text)) : std::string();
}

std::string RsaPublicEncryptHex(std::string_view key, std::string_view data) {
  std::string der;
  if (key.empty() || data.empty() || !base::Base64Decode(key, &der)) return std::string();
  const unsigned char* next = reinterpret_cast<const unsigned char*>(der.data());
  const std::unique_ptr<RSA, decltype(&RSA_free)> rsa(
      d2i_RSA_PUBKEY(nullptr, &next, static_cast<long>(der.size())), &RSA_free);
  if (!rsa) return std::string();

  std::string block(data);
  block.resize(std::max<size_t>(block.size(), RSA_size(rsa.get())));
  std::string cipher(RSA_size(rsa.get()), '\0');
  const int size = RSA_public_encrypt(
      static_cast<int>(block.size()), reinterpret_cast<const unsigned char*>(block.data()),
      reinterpret_cast<unsigned char*>(cipher.data()), rsa.get(), RSA_NO_PADDING);
  return size < 0 ? std::string() : base::HexEncode(cipher.data(), cipher.size());
}
