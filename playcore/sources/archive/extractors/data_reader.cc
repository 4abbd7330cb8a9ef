/*
 * Checks each count and position before a subclass does the raw work, and changes the remaining
 * count only after that has succeeded. A file's position is its size less what remains, so Seek
 * moves it by setting the remaining count.
 */
#include "playcore/sources/archive/extractors/data_reader.h"

#include <algorithm>
#include <utility>

namespace playcore {

ExtractError Data_Reader::ReadAvail(void* buffer, int32_t* count) {
  // The smaller value fits into 32 bits even when more than 2 GB remain, so the cast loses
  // nothing.
  const auto available = static_cast<int32_t>(std::min<int64_t>(*count, remaining_));
  const ExtractError error = Read(buffer, available);
  *count = error ? 0 : available;
  return error;
}

ExtractError Data_Reader::Read(void* buffer, int32_t count) {
  if (count <= 0) return count < 0 ? kUsageBug : nullptr;
  if (count > remaining_) return kTruncatedFile;
  if (ExtractError error = RawRead(buffer, count)) return error;
  remaining_ -= count;
  return nullptr;
}

ExtractError Data_Reader::Skip(int64_t count) {
  if (count <= 0) return count < 0 ? kUsageBug : nullptr;
  if (count > remaining_) return kTruncatedFile;
  // Taken before the call, so the result doesn't depend on what RawSkip does to the count.
  const int64_t left = remaining_ - count;
  if (ExtractError error = RawSkip(count)) return error;
  remaining_ = left;
  return nullptr;
}

ExtractError File_Reader::Seek(int64_t target) {
  if (target == position()) return nullptr;
  if (target < 0) return kUsageBug;
  if (target > size_) return kTruncatedFile;
  if (ExtractError error = RawSeek(target)) return error;
  set_remaining(size_ - target);
  return nullptr;
}

ExtractError File_Reader::ReadAt(int64_t position, void* buffer, int32_t count) {
  if (ExtractError error = Seek(position)) return error;
  return Read(buffer, count);
}

void File_Reader::SetFile(std::string path, int64_t size) {
  path_ = std::move(path);
  size_ = size;
  set_remaining(size);
}

}  // namespace playcore
