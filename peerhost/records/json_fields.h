// Members that messages between host and service write in a way of their own:
// 64-bit numbers as decimal text, hashes as Base64.
//
// A null dictionary has no members and takes none.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/md5.h"
#include "platform/base/values.h"

// False unless the member is text that is a number. `out` then has what could be
// read of it, or 0.
bool GetInt64Field(const base::DictionaryValue* dictionary, std::string_view key, int64_t* out);
void SetInt64Field(base::DictionaryValue* dictionary, std::string_view key, int64_t value);

// True for 16 bytes or more, of which the first 16 count. Fewer are stored, too;
// the rest of `out` stays as it was.
bool GetHashField(const base::DictionaryValue* dictionary, std::string_view key,
                  base::MD5Digest* out);
void SetHashField(base::DictionaryValue* dictionary, std::string_view key,
                  const base::MD5Digest& hash);

// Base64 of exactly 16 bytes. Other text is false and leaves `out` alone.
bool DecodeHashText(std::string_view text, base::MD5Digest* out);
