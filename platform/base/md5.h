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

  friend auto operator<=>(const MD5Digest&, const MD5Digest&) = default;
};

void MD5Sum(const void* data, size_t length, MD5Digest* digest);
// 32 digits in lower case.
std::string MD5DigestToBase16(const MD5Digest& digest);
std::string MD5String(std::string_view text);

// For data that comes in pieces.
class MD5 {
 public:
  MD5();
  void Update(const void* data, size_t length);
  // Once, at the end.
  MD5Digest Final();

 private:
  struct Free {
    void operator()(void* context) const;
  };
  std::unique_ptr<void, Free> context_;
};

}  // namespace base

template <>
struct std::hash<base::MD5Digest> {
  size_t operator()(const base::MD5Digest& digest) const noexcept {
    size_t value;
    std::memcpy(&value, digest.a, sizeof(value));
    return value;
  }
};
