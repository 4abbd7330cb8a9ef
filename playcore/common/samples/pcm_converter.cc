/*
 * Runs a block through up to three steps, each reading what the one before wrote into its own
 * buffer. `format` follows the data on its way: 48000 Hz mono at 16 bits becomes stereo at 16
 * bits, then 44100 Hz stereo floats, then the 24 bits that were asked for. The resampler keeps its
 * state between calls, so blocks of one stream have to come in order, with Reset() between
 * streams.
 */
#include "playcore/common/samples/pcm_converter.h"

#include "playcore/common/samples/pcm_blocks.h"

namespace playcore {
namespace {

bool IsValid(const PcmFormat& format) {
  return format.sample_rate > 0 && format.bytes_per_sample > 0 && format.channels > 0;
}

}  // namespace

std::optional<PcmConverter::Block> PcmConverter::Convert(Input pcm, const PcmFormat& from,
                                                         const PcmFormat& to) {
  // Also keeps frame_bytes() from being 0 in the division below.
  if (!IsValid(from) || !IsValid(to)) return std::nullopt;
  // Bytes of a partial frame are dropped, not kept for the next call: 10 bytes in frames of 4
  // leave 8.
  pcm = pcm.first(pcm.size() - pcm.size() % from.frame_bytes());
  if (pcm.empty()) return Block();

  PcmFormat format = from;
  if (from.channels != to.channels && !Remap(&pcm, &format, to.channels)) return std::nullopt;
  if (from.sample_rate != to.sample_rate && !Resample(&pcm, &format, to.sample_rate)) {
    return std::nullopt;
  }
  // ConvertPcmBuffer answers -1 for no bytes, which would look like a missing conversion while the
  // resampler is only filling.
  if (pcm.empty()) return Block();
  // Runs for equal formats, too. The copy lets the caller change the block without touching the
  // input.
  const int bytes = ConvertPcmBuffer(pcm.data(), static_cast<int>(pcm.size()), format.bits(),
                                     format.is_float, &converted_, to.bits(), to.is_float);
  if (bytes < 0) return std::nullopt;
  return Block(converted_.get(), bytes);
}

void PcmConverter::Reset() {
  if (resampler_) resampler_->Reset();
}

bool PcmConverter::Remap(Input* pcm, PcmFormat* format, int channels) {
  const int frames = static_cast<int>(pcm->size() / format->frame_bytes());
  const int64_t size = int64_t{frames} * channels * format->bytes_per_sample;
  if (size > INT32_MAX || !RemapChannels(frames, remapped_.Reserve(size), channels, pcm->data(),
                                         format->channels, format->bits())) {
    return false;
  }
  *pcm = Input(remapped_.get(), size);
  format->channels = channels;
  return true;
}

bool PcmConverter::Resample(Input* pcm, PcmFormat* format, int sample_rate) {
  const int channels = format->channels;
  // A resampler is made for one channel count. A new one starts without the frames that the old
  // one held.
  if (!resampler_ || resampler_->channels() != channels) resampler_.emplace(channels);
  // Unchanged rates leave the resampler's history alone, so this may run for every block. It has
  // to come before OutputCapacity, which depends on the rates.
  resampler_->SetRates(format->sample_rate, sample_rate);

  const PcmFormat floats{sample_rate, sizeof(float), channels, true};
  const int frames = static_cast<int>(pcm->size() / format->frame_bytes());
  const int capacity = resampler_->OutputCapacity(frames);
  if (int64_t{capacity} * floats.frame_bytes() > INT32_MAX) return false;
  if (ConvertPcmBuffer(pcm->data(), static_cast<int>(pcm->size()), format->bits(), format->is_float,
                       &floats_, 32, true) < 0) {
    return false;
  }
  float* output = resampled_.Reserve(capacity * channels);
  int generated = 0;
  if (!resampler_->Process(reinterpret_cast<const float*>(floats_.get()), frames, output, capacity,
                           &generated)) {
    return false;
  }
  *pcm = Input(reinterpret_cast<const uint8_t*>(output), generated * floats.frame_bytes());
  *format = floats;
  return true;
}

}  // namespace playcore
