// Single DES with block chaining and PKCS #5 padding, as old servers speak it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace zenmo {

// A key or an initialisation vector.
using DesBlock = std::array<uint8_t, 8>;

// None unless the setting has 16 hexadecimal digits.
std::optional<DesBlock> GetDesSetting(std::string_view name);

std::string DesCbcEncrypt(const DesBlock& key, const DesBlock& vector, std::string_view plain);
// Empty when the cipher text isn't one of this key.
std::string DesCbcDecrypt(const DesBlock& key, const DesBlock& vector, std::string_view cipher);

}  // namespace zenmo
