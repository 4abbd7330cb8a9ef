// Compresses one-bit audio to DST frames, for tests and benchmarks.
//
// It finds a filter for each channel, which is enough for honest music. A test
// that wants another form of frame lays it out itself.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "playcore/formats/dsd/testing/dsd_sound.h"

namespace playcore {

// How a frame tells its filters and its probability tables. Segments are listed
// by channel.
struct DstLayout {
  struct Segment {
    int bytes;  // of the channel; the last one of a channel takes the rest
    int table;
  };
  struct Tables {
    std::vector<std::vector<Segment>> segments;
    std::vector<std::vector<int>> tables;
    // How the entries are coded: by differences of kind 0 to 2, or -1 for plain.
    int method = -1;
  };
  Tables filters;
  Tables probabilities;
  bool half_probability = true;
};

// One filter of this order and one table for each channel, made for the frame.
DstLayout FitDstLayout(std::span<const uint8_t> frame, int channels, int order = 32);

std::vector<uint8_t> EncodeDst(std::span<const uint8_t> frame, int channels,
                               const DstLayout& layout);

// The same bytes in a frame that isn't compressed.
std::vector<uint8_t> WrapPlainDst(std::span<const uint8_t> frame);

// A whole sound, cut into frames; what is left over is dropped.
std::vector<std::vector<uint8_t>> EncodeDst(const DsdSound& sound);

}  // namespace playcore
