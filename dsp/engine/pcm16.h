// 16-bit samples as floats of full scale 1.0 and back.
#pragma once

#include <algorithm>
#include <cstdint>
#include <new>
#include <vector>

namespace dsp {

inline float ToFloat(int16_t sample) { return sample * (1.0f / 32767); }

// Truncates toward zero; what lies beyond full scale stays there.
inline int16_t ToPcm16(float sample) {
  return static_cast<int16_t>(std::max(-32768.0f, std::min(32767.0f, sample * 32767)));
}

// Runs a float effect over 16-bit samples in place. The buffer is the effect's
// own and keeps the largest size that it had. Frames that the effect doesn't
// hand back leave the samples as they were, and so does a lack of memory.
template <class Effect>
int ProcessPcm16(Effect& effect, std::vector<float>& buffer, int16_t* samples, int frames,
                 int channels) try {
  if (frames <= 0 || channels <= 0) return frames;
  size_t count = static_cast<size_t>(frames) * channels;
  if (buffer.size() < count) buffer.resize(count);
  std::transform(samples, samples + count, buffer.begin(), ToFloat);
  int ready = effect.Process(buffer.data(), frames);
  if (ready > 0) std::transform(buffer.begin(), buffer.begin() + count, samples, ToPcm16);
  return ready;
} catch (const std::bad_alloc&) {
  return frames;
}

}  // namespace dsp
