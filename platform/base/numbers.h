// Numbers and bytes as text, and back.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace base {

// True only when the whole text is a number of the type. The value read so far
// is stored either way, held at the type's limits: "12ab" gives 12 and false,
// and so does " 12".
bool StringToInt(std::string_view text, int* out);
bool StringToInt(std::wstring_view text, int* out);
bool StringToUint(std::string_view text, unsigned* out);
bool StringToInt64(std::string_view text, int64_t* out);
bool StringToInt64(std::wstring_view text, int64_t* out);
// With or without "0x". 80000000 to FFFFFFFF are the negative numbers.
bool HexStringToInt(std::string_view text, int* out);
bool HexStringToInt(std::wstring_view text, int* out);

// False, with nothing stored, for an empty text, an odd length or another
// character.
bool HexStringToBytes(std::string_view text, std::vector<uint8_t>* out);
// Upper case.
std::string HexEncode(const void* bytes, size_t size);

std::string Base64Encode(std::string_view bytes);
// False, with nothing stored, for anything but complete, padded groups of four.
bool Base64Decode(std::string_view text, std::string* out);

// Both ends included.
int RandInt(int lowest, int highest);
void RandBytes(void* out, size_t size);

}  // namespace base

namespace url {

// Keeps A-Z a-z 0-9 ! ' ( ) * - . _ ~, else %XX.
std::string EncodeURIComponent(std::string_view text);

}  // namespace url
