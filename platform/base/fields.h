// The numbers and byte strings of a record, read and written within their bounds.
#pragma once

#include <bit>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

namespace base {

// A field that isn't all there is zero or empty, like every later one, and ok() turns false:
// read a whole record, then ask once. Nothing is left then, so a loop over records ends.
template <std::endian kOrder>
class FieldReader {
 public:
  explicit FieldReader(std::string_view bytes) : rest_(bytes) {}

  std::string_view Bytes(uint64_t count) {
    ok_ = ok_ && count <= rest_.size();
    const std::string_view field = rest_.substr(0, ok_ ? count : 0);
    rest_.remove_prefix(ok_ ? count : rest_.size());
    return field;
  }
  FieldReader& Skip(uint64_t count) {
    Bytes(count);
    return *this;
  }
  template <class T>
  T Number() {
    const std::string_view field = Bytes(sizeof(T));
    uint64_t value = 0;
    for (size_t i = 0; i < field.size(); ++i) {
      const size_t at = kOrder == std::endian::big ? i : sizeof(T) - 1 - i;
      value = value << 8 | static_cast<uint8_t>(field[at]);
    }
    return static_cast<T>(value);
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

  std::string_view rest() const { return rest_; }
  bool ok() const { return ok_; }

 private:
  std::string_view rest_;
  bool ok_ = true;
};

// ok() turns false when a value is too large for its field.
template <std::endian kOrder>
class FieldWriter {
 public:
  FieldWriter& Bytes(std::string_view bytes) {
    bytes_ += bytes;
    return *this;
  }
  FieldWriter& Zeros(size_t count) { return Bytes(std::string(count, 0)); }
  FieldWriter& U8(uint64_t value) { return Number<uint8_t>(value); }
  FieldWriter& U16(uint64_t value) { return Number<uint16_t>(value); }
  FieldWriter& U32(uint64_t value) { return Number<uint32_t>(value); }

  const std::string& bytes() const { return bytes_; }
  bool ok() const { return ok_; }

 private:
  template <class T>
  FieldWriter& Number(uint64_t value) {
    ok_ = ok_ && value <= std::numeric_limits<T>::max();
    for (size_t i = 0; i < sizeof(T); ++i) {
      bytes_ +=
          static_cast<char>(value >> 8 * (kOrder == std::endian::big ? sizeof(T) - 1 - i : i));
    }
    return *this;
  }

  std::string bytes_;
  bool ok_ = true;
};

using BigEndianReader = FieldReader<std::endian::big>;
using LittleEndianReader = FieldReader<std::endian::little>;
using BigEndianWriter = FieldWriter<std::endian::big>;
using LittleEndianWriter = FieldWriter<std::endian::little>;

}  // namespace base
