// The layout of interleaved PCM samples.
#pragma once

namespace playcore {

struct PcmFormat {
  int sample_rate = 0;
  int bytes_per_sample = 0;
  int channels = 0;
  bool is_float = false;

  int bits() const { return 8 * bytes_per_sample; }
  int frame_bytes() const { return bytes_per_sample * channels; }
};

}  // namespace playcore
