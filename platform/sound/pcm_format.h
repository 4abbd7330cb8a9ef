// What a sound device is asked to play.
#pragma once

#include <optional>

#include "platform/graph/format_blocks.h"
#include "platform/graph/pcm_type.h"
#include "platform/sound/dsd_silence.h"

namespace sound {

// Interleaved samples: integers of 8 bits (unsigned), 16, 24 (packed) or 32
// bits, or floats of 32. Or one-bit audio, whose frame is a byte of eight samples
// for each channel, the oldest bit highest.
struct PcmFormat {
  int sample_rate = 0;
  int channels = 0;
  int bits = 0;
  bool is_float = false;
  // The channel mask, where the speakers aren't the usual ones of so many channels.
  DWORD speakers = 0;

  bool is_one_bit() const { return bits == 1; }
  int frame_bytes() const { return is_one_bit() ? channels : channels * bits / 8; }
  int frame_rate() const { return is_one_bit() ? sample_rate / 8 : sample_rate; }
  // 0 for a count without a custom.
  DWORD speaker_mask() const { return speakers ? speakers : SpeakerMask(channels); }
  // The byte that silence is made of.
  BYTE silence() const { return is_one_bit() ? kDsdSilence : bits == 8 ? 0x80 : 0; }
  friend bool operator==(const PcmFormat&, const PcmFormat&) = default;

  // None for null, for one-bit audio and for what isn't one of the above. With the
  // tag WAVE_FORMAT_EXTENSIBLE the wave format begins a WAVEFORMATEXTENSIBLE.
  static std::optional<PcmFormat> From(const WAVEFORMATEX* wave);
};

}  // namespace sound
