// Values in a row of bytes, as processes exchange them.
//
// Numbers stand with their lowest byte first. Every value fills a multiple of 4
// bytes, the last of them zeros.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace base {

class Pickle {
 public:
  // Empty, behind a header whose first 4 bytes always hold the payload's size.
  explicit Pickle(size_t header_size) : header_size_(header_size), written_(header_size, '\0') {}
  // What somebody else wrote, for as long as those bytes stay where they are.
  Pickle(std::string_view data, size_t header_size) : header_size_(header_size), view_(data) {}

  void WriteBool(bool value) { WriteInt(value ? 1 : 0); }
  void WriteInt(int32_t value) { WriteBytes(&value, sizeof(value)); }
  void WriteInt64(int64_t value) { WriteBytes(&value, sizeof(value)); }
  void WriteString(std::string_view text);
  // Leaves in UTF-16.
  void WriteWString(std::wstring_view text);
  void WriteBytes(const void* bytes, size_t size);

  // Header and payload.
  std::string_view data() const { return view_.data() ? view_ : written_; }
  std::string_view payload() const { return data().substr(header_size_); }

 protected:
  char* header() { return written_.data(); }

 private:
  const size_t header_size_;
  std::string written_;
  const std::string_view view_;
};

// Takes the values out again, in their order. Every function is false when the
// rest is too short for its value, and leaves `out` alone.
class PickleIterator {
 public:
  // The pickle outlives it.
  explicit PickleIterator(const Pickle& pickle) : rest_(pickle.payload()) {}

  bool ReadBool(bool* out);
  bool ReadInt(int32_t* out) { return ReadBytes(out, sizeof(*out)); }
  bool ReadInt64(int64_t* out) { return ReadBytes(out, sizeof(*out)); }
  bool ReadString(std::string* out);
  bool ReadWString(std::wstring* out);
  bool ReadBytes(void* out, size_t size);

 private:
  // The next `size` bytes, without those that fill up the value.
  bool Take(uint64_t size, std::string_view* out);

  std::string_view rest_;
};

}  // namespace base
