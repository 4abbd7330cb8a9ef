/*
 * Splits a block into its head and its frames, which point into the caller's bytes. The head is
 * the track number, two bytes of signed time and a byte of flags. All the sizes stand before the
 * first frame, so they are read first and the frames are cut off afterwards.
 */
#include "playcore/formats/matroska/matroska_block.h"

#include "playcore/formats/splitter/xiph_size.h"

namespace playcore {
namespace {

enum Lacing { kNone = 0, kXiph = 2, kFixed = 4, kEbml = 6 };

// After the first one, the difference from the size before.
std::optional<uint64_t> TakeEbmlSize(Bytes* bytes, const std::vector<uint64_t>& before) {
  const size_t all = bytes->size();
  const auto value = TakeEbmlNumber(bytes);
  if (!value || before.empty()) return value;
  // The middle of the range stands for no change: 63 for one byte, 8191 for two. So 0xC0, which is
  // 64, means one more than the size before.
  const uint64_t zero = (uint64_t{1} << (7 * (all - bytes->size()) - 1)) - 1;
  // A sum below 0 wraps round to a huge size, which Parse refuses as longer than the data.
  return before.back() + *value - zero;
}

// The sizes of all frames but the last, which has the rest.
std::optional<std::vector<uint64_t>> TakeSizes(Bytes* bytes, int lacing) {
  std::vector<uint64_t> sizes;
  if (lacing == kNone) return sizes;
  if (bytes->empty()) return std::nullopt;
  const size_t count = bytes->front();
  *bytes = bytes->subspan(1);
  // The byte holds the number of frames less one: a 2 before 6 bytes makes three frames of 2.
  const uint64_t equal_size = bytes->size() / (count + 1);
  while (sizes.size() < count) {
    const auto size = lacing == kFixed  ? equal_size
                      : lacing == kXiph ? TakeXiphSize(bytes)
                                        : TakeEbmlSize(bytes, sizes);
    if (!size) return std::nullopt;
    sizes.push_back(*size);
  }
  return sizes;
}

}  // namespace

std::optional<MatroskaBlock> MatroskaBlock::Parse(Bytes data) {
  const auto track = TakeEbmlNumber(&data);
  if (!track || data.size() < 3) return std::nullopt;
  MatroskaBlock block;
  block.track = *track;
  block.time = static_cast<int16_t>(data[0] << 8 | data[1]);
  block.is_key = data[2] & 0x80;
  const int lacing = data[2] & 0x06;
  data = data.subspan(3);
  const auto sizes = TakeSizes(&data, lacing);
  if (!sizes) return std::nullopt;
  for (uint64_t size : *sizes) {
    if (size > data.size()) return std::nullopt;
    block.frames.push_back(data.first(size));
    data = data.subspan(size);
  }
  block.frames.push_back(data);
  return block;
}

}  // namespace playcore
