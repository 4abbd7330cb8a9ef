/*
 * Owns the buffer of a PCM block together with the format that describes it.
 */
#include "playcore/tools/analysis/audio_sample.h"

#include <new>

namespace playcore {

scoped_refptr<AudioSample> AudioSample::Create(int bits, int channels, int sample_rate,
                                               int64_t frames) {
  // Must come before the cast to int below, which would cut the number short.
  if (frames > INT32_MAX) return nullptr;
  auto block = zenmo::Make<AudioSample>();
  block->Allocate(bits, channels, sample_rate, static_cast<int>(frames));
  return block->GetData() ? block : nullptr;
}

void AudioSample::Allocate(int bits, int channels, int sample_rate, int frames) {
  // Zero frames are allowed and still give a buffer that isn't null.
  if (bits <= 0 || channels <= 0 || sample_rate <= 0 || frames < 0) return;
  const int64_t channel_bytes = int64_t{bits} * frames / 8;
  // Divides the limit instead of multiplying the size, so the test itself can't overflow.
  if (channel_bytes > INT32_MAX / channels) return;
  std::unique_ptr<uint8_t[]> data(new (std::nothrow) uint8_t[channels * channel_bytes]);
  if (!data) return;
  // Set only once the memory is there: a request that fails leaves the former block whole.
  bits_ = bits;
  channels_ = channels;
  sample_rate_ = sample_rate;
  frames_ = frames;
  data_ = std::move(data);
}

void AudioSample::SetFrameCount(int frames) {
  // Frames can be cut off but not won back, as the count itself is the limit. The buffer keeps its
  // size.
  if (frames >= 0 && frames <= frames_) frames_ = frames;
}

}  // namespace playcore
