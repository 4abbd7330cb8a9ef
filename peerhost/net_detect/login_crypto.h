// The cipher operations that the login service expects of a client.
#pragma once

#include <string>
#include <string_view>

// Decrypts hexadecimal text with the settings LOGIN_DES_KEY and LOGIN_DES_VECTOR, 16
// hexadecimal digits each. Empty without them, and for text that wasn't encrypted
// with them.
std::string DesCbcDecryptHex(std::string_view text);

// Encrypts with a public key, the Base64 of its DER form, as upper-case hexadecimal
// text. The data is filled up with zeros to the key's length. Empty when there is no
// data or it can't be encrypted.
std::string RsaPublicEncryptHex(std::string_view key, std::string_view data);
