// Takes the fields of a header one after the other, whatever its real length.
#pragma once

#include <zlib.h>

#include <cstdint>
#include <cstring>
#include <string_view>

namespace unpack {

// A field beyond the end is 0 or empty, and ok() is false from then on.
class HeaderFields {
 public:
  explicit HeaderFields(std::string_view bytes) : rest_(bytes) {}

  bool ok() const { return ok_; }
  size_t left() const { return rest_.size(); }

  std::string_view Bytes(uint64_t count) {
    ok_ = ok_ && count <= rest_.size();
    const std::string_view bytes = rest_.substr(0, ok_ ? count : 0);
    rest_.remove_prefix(ok_ ? count : rest_.size());
    return bytes;
  }

  // The lowest byte first.
  template <class T>
  T Number() {
    T value = 0;
    const std::string_view bytes = Bytes(sizeof(T));
    if (ok_) std::memcpy(&value, bytes.data(), sizeof(T));
    return value;
  }

  // Seven bits a byte, the lowest first; the high bit says that more follow.
  uint64_t VariableNumber() {
    uint64_t value = 0;
    for (int shift = 0; shift < 64; shift += 7) {
      const uint8_t byte = Number<uint8_t>();
      value |= uint64_t{byte & 0x7Fu} << shift;
      if (byte < 0x80) return value;
    }
    ok_ = false;
    return 0;
  }

 private:
  std::string_view rest_;
  bool ok_ = true;
};

inline uint32_t HeaderCrc(std::string_view bytes) {
  return crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
}

}  // namespace unpack
