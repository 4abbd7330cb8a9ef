// Brings a stream into another format: its channels, then its rate, then its width.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "playcore/common/growing_buffer.h"
#include "playcore/common/samples/pcm_format.h"
#include "playcore/common/samples/stream_resampler.h"

namespace playcore {

// One thread uses it.
class PcmConverter {
 public:
  using Block = std::span<uint8_t>;

  // The whole frames of `pcm` in the format `to`, for the caller to change until the
  // next call. They may be none while the resampler fills. Nothing when there is no
  // way between the two formats.
  std::optional<Block> Convert(std::span<const uint8_t> pcm, const PcmFormat& from,
                               const PcmFormat& to);

  // What comes next doesn't belong to what came before.
  void Reset();

 private:
  using Input = std::span<const uint8_t>;

  // Each changes `*pcm`, and in `*format` what it has done.
  bool Remap(Input* pcm, PcmFormat* format, int channels);
  bool Resample(Input* pcm, PcmFormat* format, int sample_rate);

  std::optional<StreamResampler> resampler_;  // made when rates first differ
  GrowingBuffer<uint8_t> remapped_;
  GrowingBuffer<uint8_t> floats_;
  GrowingBuffer<float> resampled_;
  GrowingBuffer<uint8_t> converted_;
};

}  // namespace playcore
