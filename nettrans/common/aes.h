// AES with 128 bits, block chaining and PKCS #7 padding.
#pragma once

#include <string>
#include <string_view>

namespace zenmo_network::detail {

// Key and vector have 16 bytes each. False, with nothing stored, for others and
// when the cipher text isn't one of this key.
bool AesEncrypt(std::string_view key, std::string_view vector, std::string_view plain,
                std::string* cipher);
bool AesDecrypt(std::string_view key, std::string_view vector, std::string_view cipher,
                std::string* plain);

}  // namespace zenmo_network::detail
