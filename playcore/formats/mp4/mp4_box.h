// The boxes that MP4 files are made of, for what libavformat doesn't tell.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "playcore/include/source_stream.h"

namespace playcore {

// Positions in the file.
struct Mp4Box {
  std::string type;   // four characters
  int64_t start = 0;  // of its head
  int64_t data = 0;
  int64_t end = 0;
};

// The box at a position within `parent`. Nothing at its end, and where the file is
// damaged.
std::optional<Mp4Box> ReadMp4Box(ISourceStream* stream, const Mp4Box& parent, int64_t position);

// The first box on a path: {"mdia", "minf", "stbl"}.
std::optional<Mp4Box> FindMp4Box(ISourceStream* stream, Mp4Box parent,
                                 std::initializer_list<std::string_view> path);

// Empty when it is too much for a table, or can't be read.
std::vector<uint8_t> ReadMp4Bytes(ISourceStream* stream, int64_t start, int64_t end);

}  // namespace playcore
