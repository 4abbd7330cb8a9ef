/*
 * Appends values to a buffer and takes them out through a view that shrinks from the front. All
 * writing ends in WriteBytes, which pads and then renews the size in the header; all reading ends
 * in Take, which checks the length first. Stored lengths leave the padding out.
 */
#include "platform/base/pickle.h"

#include <algorithm>
#include <cstring>

#include "platform/base/encodings.h"
#include "platform/base/utf16.h"

namespace base {
namespace {

// 5 gives 8, while 0 and 4 stay.
constexpr uint64_t WholeWords(uint64_t size) { return (size + 3) / 4 * 4; }

}  // namespace

void Pickle::WriteString(std::string_view text) {
  WriteInt(static_cast<int32_t>(text.size()));
  WriteBytes(text.data(), text.size());
}

void Pickle::WriteWString(std::wstring_view text) {
  const std::string bytes = WideToUTF16LE(text);
  WriteInt(static_cast<int32_t>(bytes.size() / 2));
  WriteBytes(bytes.data(), bytes.size());
}

void Pickle::WriteBytes(const void* bytes, size_t size) {
  written_.append(static_cast<const char*>(bytes), size);
  written_.append(WholeWords(size) - size, '\0');
  // This size includes padding. The header must have room for its 4 bytes.
  const uint32_t payload_size = static_cast<uint32_t>(payload().size());
  std::memcpy(header(), &payload_size, sizeof(payload_size));
}

bool PickleIterator::ReadBool(bool* out) {
  int32_t value;
  if (!ReadInt(&value)) return false;
  *out = value != 0;
  return true;
}

bool PickleIterator::ReadString(std::string* out) {
  uint32_t length;
  std::string_view text;
  if (!ReadBytes(&length, sizeof(length)) || !Take(length, &text)) return false;
  *out = text;
  return true;
}

bool PickleIterator::ReadWString(std::wstring* out) {
  uint32_t length;
  std::string_view bytes;
  // Doubled in 64 bits: in 32, a length of 0x80000001 would become 2 and pass the check.
  if (!ReadBytes(&length, sizeof(length)) || !Take(uint64_t{length} * 2, &bytes)) return false;
  *out = UTF16LEToWide(bytes);
  return true;
}

bool PickleIterator::ReadBytes(void* out, size_t size) {
  std::string_view bytes;
  if (!Take(size, &bytes)) return false;
  std::memcpy(out, bytes.data(), size);
  return true;
}

bool PickleIterator::Take(uint64_t size, std::string_view* out) {
  if (size > rest_.size()) return false;
  *out = rest_.substr(0, size);
  // The last value may come without its padding, so no more than the rest is dropped.
  rest_.remove_prefix(std::min<uint64_t>(WholeWords(size), rest_.size()));
  return true;
}

}  // namespace base
