/*
 * Finds where the audio can begin by stepping over known kinds of junk. Each EndOf function tests
 * for one kind at a given position, and FindEndOfJunk repeats them until none gets any further, so
 * the kinds may come in any order and more than once. They all move the stream's position and seek
 * for themselves.
 */
#include "playcore/formats/mp3/mpeg_junk.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string_view>

#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {
namespace {

bool ReadAt(ISourceStream* stream, int64_t position, void* buffer, uint32_t size) {
  return SUCCEEDED(stream->Seek(position)) &&
         ReadExact(stream, buffer, size) == ReadResult::kComplete;
}

// Each answers the position behind the junk at `from`, or `from` without any.

int64_t EndOfId3v2Tag(ISourceStream* stream, int64_t from) {
  uint8_t tag[10];
  if (!ReadAt(stream, from, tag, sizeof(tag)) || std::memcmp(tag, "ID3", 3) != 0) return from;
  int64_t size = 0;
  // Seven bits a byte, highest first: 0, 0x7F, 0, 0 make 2,080,768. A set top bit means that this
  // is no size, and so no tag.
  for (int i = 6; i < 10; ++i) {
    if (tag[i] & 0x80) return from;
    size = size << 7 | tag[i];
  }
  return from + 10 + size;
}

int64_t EndOfQmciHeader(ISourceStream* stream, int64_t from) {
  uint8_t header[5];
  if (!ReadAt(stream, from, header, sizeof(header)) || std::memcmp(header, "QMCI", 4) != 0) {
    return from;
  }
  return from + 5 + header[4];
}

int64_t EndOfResultLine(ISourceStream* stream, int64_t from) {
  constexpr std::string_view kLine = "<RESULT>0</RESULT>\r\n";
  char line[kLine.size()];
  const bool found =
      ReadAt(stream, from, line, sizeof(line)) && kLine == std::string_view(line, sizeof(line));
  return found ? from + kLine.size() : from;
}

int64_t EndOfZeros(ISourceStream* stream, int64_t from) {
  if (FAILED(stream->Seek(from))) return from;
  int64_t at = from;
  uint32_t count;
  do {
    uint8_t block[4096];
    ReadExact(stream, block, sizeof(block), &count);
    const std::span<const uint8_t> bytes(block, count);
    const auto other = std::ranges::find_if(bytes, [](uint8_t byte) { return byte != 0; });
    at += other - bytes.begin();
    // Whole blocks of zeros have been added to `at` before. Zeros up to the end of the stream
    // never get here and count as no junk.
    if (other != bytes.end()) return at;
  } while (count > 0);
  return from;
}

}  // namespace

int64_t FindEndOfJunk(ISourceStream* stream) {
  int64_t position = 0;
  for (;;) {
    const int64_t from = position;
    for (auto end_of : {EndOfId3v2Tag, EndOfQmciHeader, EndOfZeros, EndOfResultLine}) {
      position = end_of(stream, from);
      // Junk that reaches the end of the stream is something else.
      if (position != from && position < SizeOf(stream)) break;
      // Undoes a refused step, so that the next kind is tried from the same place.
      position = from;
    }
    if (position == from) return position;
  }
}

}  // namespace playcore
