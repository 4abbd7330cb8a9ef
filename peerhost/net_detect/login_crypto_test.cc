#include "peerhost/net_detect/login_crypto.h"

#include <gtest/gtest.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>
#include <stdlib.h>

#include "platform/base/numbers.h"

namespace {

TEST(DesCbcDecryptHex, GivesThePlainTextOrNothing) {
  const struct {
    const char* what;
    const char* key;
    const char* cipher;
    const char* plain;
  } cases[] = {
      {"12 bytes", "0123456789ABCDEF", "8D26A9EB1E9E385051F4F7A1FC16AD30", "login answer"},
      {"lower case", "0123456789ABCDEF", "8d26a9eb1e9e385051f4f7a1fc16ad30", "login answer"},
      {"a key without parity", "0022446688AACCEE", "8D26A9EB1E9E385051F4F7A1FC16AD30",
       "login answer"},
      {"the last block is missing", "0123456789ABCDEF", "8D26A9EB1E9E3850", ""},
      {"half a block", "0123456789ABCDEF", "8D26A9EB1E9E385051F4F7A1", ""},
      {"nothing", "0123456789ABCDEF", "", ""},
      {"no key", "", "8D26A9EB1E9E385051F4F7A1FC16AD30", ""},
  };
  setenv("ZENMO_LOGIN_DES_VECTOR", "1234567890ABCDEF", 1);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    setenv("ZENMO_LOGIN_DES_KEY", c.key, 1);
    EXPECT_EQ(DesCbcDecryptHex(c.cipher), c.plain);
  }
}

struct RsaTest : testing::Test {
  RsaTest() {
    unsigned char* der = nullptr;
    const int size = i2d_PUBKEY(pair, &der);
    public_key = base::Base64Encode({reinterpret_cast<char*>(der), static_cast<size_t>(size)});
    OPENSSL_free(der);
  }
  ~RsaTest() override { EVP_PKEY_free(pair); }

  std::string Decrypt(const std::string& hex) {
    std::vector<uint8_t> cipher;
    base::HexStringToBytes(hex, &cipher);
    std::string plain(128, '\0');
    size_t size = plain.size();
    EVP_PKEY_CTX* context = EVP_PKEY_CTX_new(pair, nullptr);
    EVP_PKEY_decrypt_init(context);
    EVP_PKEY_CTX_set_rsa_padding(context, RSA_NO_PADDING);
    EXPECT_EQ(EVP_PKEY_decrypt(context, reinterpret_cast<unsigned char*>(plain.data()), &size,
                               cipher.data(), cipher.size()),
              1);
    EVP_PKEY_CTX_free(context);
    return plain;
  }

  EVP_PKEY* pair = EVP_RSA_gen(1024);
  std::string public_key;
};

TEST_F(RsaTest, EncryptsWithZerosBehindTheData) {
  const std::string cipher = RsaPublicEncryptHex(public_key, "password");
  EXPECT_EQ(cipher.size(), 256u);
  EXPECT_EQ(Decrypt(cipher), "password" + std::string(120, '\0'));
}

TEST_F(RsaTest, IsEmptyWhenItCannotEncrypt) {
  EXPECT_EQ(RsaPublicEncryptHex(public_key, ""), "");
  EXPECT_EQ(RsaPublicEncryptHex("", "x"), "");
  EXPECT_EQ(RsaPublicEncryptHex("bm8ga2V5", "x"), "");
  EXPECT_EQ(RsaPublicEncryptHex(public_key, std::string(128, '\xFF')), "") << "above the modulus";
  EXPECT_EQ(RsaPublicEncryptHex(public_key, std::string(129, 'x')), "") << "longer than the key";
}

}  // namespace
