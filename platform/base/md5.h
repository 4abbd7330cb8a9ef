// MD5 digests: names of files and records here, not a protection.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace base {

struct MD5Digest {
  uint8_t a[16];

  // Servers and peers choose digests at will, so tables of them are ordered, not hashed.
  friend auto operator<=>(const MD5Digest&, const MD5Digest&) = default;
};

void MD5Sum(const void* data, size_t length, MD5Digest* digest);
// 32 digits in lower case.
std::string MD5DigestToBase16(const MD5Digest& digest);
std::string MD5String(std::string_view text);

}  // namespace base
