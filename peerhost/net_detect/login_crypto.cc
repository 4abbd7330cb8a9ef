// Single DES exists in the library's low-level calls only.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "peerhost/net_detect/login_crypto.h"

#include <openssl/des.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include <memory>

#include "platform/base/numbers.h"
#include "platform/base/settings.h"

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

bool ReadBlock(std::string_view setting, DES_cblock* out) {
  std::vector<uint8_t> bytes;
  if (!base::HexStringToBytes(base::GetSetting(setting, ""), &bytes) ||
      bytes.size() != sizeof(*out)) {
    return false;
  }
  std::copy(bytes.begin(), bytes.end(), *out);
  return true;
}

// Takes off what fills up the last block. Empty when that isn't as it should be.
std::string WithoutPadding(std::string plain) {
  const size_t padding = static_cast<unsigned char>(plain.back());
  if (padding == 0 || padding > plain.size() ||
      plain.find_last_not_of(plain.back()) + 1 > plain.size() - padding) {
    return std::string();
  }
  plain.resize(plain.size() - padding);
  return plain;
}

template <auto free>
struct Free {
  template <class T>
  void operator()(T* object) const {
    free(object);
  }
};

}  // namespace

std::string DesCbcDecryptHex(std::string_view text) {
  const std::string cipher = HexToByteString(text);
  DES_cblock key;
  DES_cblock vector;
  // The call below reads whole blocks.
  if (cipher.empty() || cipher.size() % sizeof(DES_cblock) != 0 ||
      !ReadBlock("LOGIN_DES_KEY", &key) || !ReadBlock("LOGIN_DES_VECTOR", &vector)) {
    return std::string();
  }
  DES_set_odd_parity(&key);
  DES_key_schedule schedule;
  DES_set_key_unchecked(&key, &schedule);
  std::string plain(cipher.size(), '\0');
  DES_ncbc_encrypt(reinterpret_cast<const unsigned char*>(cipher.data()),
                   reinterpret_cast<unsigned char*>(plain.data()), static_cast<long>(cipher.size()),
                   &schedule, &vector, DES_DECRYPT);
  return WithoutPadding(std::move(plain));
}

std::string RsaPublicEncryptHex(std::string_view key, std::string_view data) {
  std::string der;
  if (key.empty() || data.empty() || !base::Base64Decode(key, &der)) return std::string();
  const unsigned char* next = reinterpret_cast<const unsigned char*>(der.data());
  const std::unique_ptr<RSA, Free<RSA_free>> rsa(
      d2i_RSA_PUBKEY(nullptr, &next, static_cast<long>(der.size())));
  if (!rsa) return std::string();

  std::string block(data);
  block.resize(std::max<size_t>(block.size(), RSA_size(rsa.get())));
  std::string cipher(RSA_size(rsa.get()), '\0');
  const int size = RSA_public_encrypt(
      static_cast<int>(block.size()), reinterpret_cast<const unsigned char*>(block.data()),
      reinterpret_cast<unsigned char*>(cipher.data()), rsa.get(), RSA_NO_PADDING);
  return size < 0 ? std::string() : base::HexEncode(cipher.data(), cipher.size());
}
