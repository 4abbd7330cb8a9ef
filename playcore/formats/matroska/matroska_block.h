// A block of a Matroska file: one or more frames of a track, with one time.
#pragma once

#include <vector>

#include "playcore/formats/matroska/ebml.h"

namespace playcore {

struct MatroskaBlock {
  uint64_t track = 0;
  int16_t time = 0;  // counted from that of the cluster, in the file's unit
  bool is_key = false;
  std::vector<Bytes> frames;

  // Nothing when the data is damaged. The frames lie in it.
  static std::optional<MatroskaBlock> Parse(Bytes data);
};

}  // namespace playcore
