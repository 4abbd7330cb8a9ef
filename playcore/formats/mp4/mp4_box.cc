/*
 * Walks the tree of boxes without loading it. ReadMp4Box checks one head against its parent,
 * FindMp4Box goes from sibling to sibling and down a path, and ReadMp4Bytes fetches a range of the
 * file. Failure shows as an empty result.
 */
#include "playcore/formats/mp4/mp4_box.h"

#include "common/big_endian.h"
#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {
namespace {

constexpr int64_t kLargestTable = 64 << 20;

}  // namespace

std::optional<Mp4Box> ReadMp4Box(ISourceStream* stream, const Mp4Box& parent, int64_t position) {
  uint8_t head[16];
  uint32_t count = 0;
  if (position >= parent.end || FAILED(stream->Seek(position))) return std::nullopt;
  // Asks for 16 bytes in case the size is a long one. A short box at the end of the file may give
  // only 8, so the count decides and not the result.
  ReadExact(stream, head, sizeof(head), &count);
  if (count < 8) return std::nullopt;
  const bool is_long = zenmo::ReadBigEndian<uint32_t>(head) == 1 && count == 16;
  uint64_t size = zenmo::ReadBigEndian<uint32_t>(head);
  if (is_long) size = zenmo::ReadBigEndian<uint64_t>(head + 8);
  const uint64_t left = parent.end - position;
  if (size == 0) size = left;  // it is the last one
  const int head_size = is_long ? 16 : 8;
  // A box at least as long as its head moves FindMp4Box forward, so its loop ends. The upper bound
  // keeps children inside their parent.
  if (size < static_cast<uint64_t>(head_size) || size > left) return std::nullopt;
  return Mp4Box{.type = std::string(head + 4, head + 8),
                .start = position,
                .data = position + head_size,
                .end = position + static_cast<int64_t>(size)};
}

std::optional<Mp4Box> FindMp4Box(ISourceStream* stream, Mp4Box parent,
                                 std::initializer_list<std::string_view> path) {
  for (std::string_view type : path) {
    std::optional<Mp4Box> box = ReadMp4Box(stream, parent, parent.data);
    while (box && box->type != type) box = ReadMp4Box(stream, parent, box->end);
    if (!box) return std::nullopt;
    // The first box of a type is final: if the rest of the path isn't in it, later siblings aren't
    // tried.
    parent = *box;
  }
  return parent;
}

std::vector<uint8_t> ReadMp4Bytes(ISourceStream* stream, int64_t start, int64_t end) {
  if (start > end || end - start > kLargestTable || FAILED(stream->Seek(start))) return {};
  std::vector<uint8_t> bytes(end - start);
  const ReadResult result = ReadExact(stream, bytes.data(), static_cast<uint32_t>(bytes.size()));
  return result == ReadResult::kComplete ? std::move(bytes) : std::vector<uint8_t>();
}

}  // namespace playcore
