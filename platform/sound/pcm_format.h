// What a sound device is asked to play.
#pragma once

#include <optional>

#include "platform/graph/format_blocks.h"

namespace sound {

// Interleaved samples: integers of 8 bits (unsigned), 16, 24 (packed) or 32
// bits, or floats of 32.
struct PcmFormat {
  int sample_rate = 0;
  int channels = 0;
  int bits = 0;
  bool is_float = false;

  int frame_bytes() const { return channels * bits / 8; }
  friend bool operator==(const PcmFormat&, const PcmFormat&) = default;

  // None for null and for what isn't one of the above. With the tag
  // WAVE_FORMAT_EXTENSIBLE the wave format begins a WAVEFORMATEXTENSIBLE.
  static std::optional<PcmFormat> From(const WAVEFORMATEX* wave);
};

}  // namespace sound
