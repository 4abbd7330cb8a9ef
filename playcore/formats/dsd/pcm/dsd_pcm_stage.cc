#include "playcore/formats/dsd/pcm/dsd_pcm_stage.h"

#include <algorithm>
#include <cmath>

#include "platform/sound/dsd_silence.h"

namespace playcore {

int DsdPcmStage::Init(int channels, int dsd_rate, int pcm_rate) {
  int result = converter_.init(channels, dsd_rate, pcm_rate);
  if (result != 0) return result;
  channels_ = channels;

  dsdpcm_converter_i probe;
  probe.init(1, dsd_rate, pcm_rate);
  // At full level the limit of the output would cut off how the step overshoots.
  const float own_gain = static_cast<float>(probe.set_gain(0));
  const float scale = own_gain / probe.set_gain(-6);
  auto response_to = [&](uint8_t level) {
    std::vector<uint8_t> frame(dsd_rate / 600, level);
    std::vector<float> response(pcm_rate / 75);
    probe.convert(frame.data(), response.data(), static_cast<int>(frame.size()));
    for (float& sample : response) sample *= scale;
    return response;
  };
  step_response_ = response_to(0xFF);
  silence_response_ = response_to(kDsdSilence);
  return 0;
}

void DsdPcmStage::Declick(float* pcm, int frames, Mode mode) {
  const int delay = static_cast<int>(std::ceil(converter_.delay()));
  if (frames < 2 * delay) return;

  for (int channel = 0; channel < channels_; ++channel) {
    const float gain = FitGain(pcm, channel, mode);
    float* sample = pcm + channel;
    if (mode == kStart) {
      // What is left of the step on its way to the level where it settles.
      const float settled = step_response_[2 * delay - 1];
      for (int i = delay; i < 2 * delay; ++i) {
        sample[i * channels_] -= gain * (step_response_[i] - settled);
      }
    } else {
      for (int i = 0; i < delay; ++i) {
        sample[i * channels_] -= gain * (silence_response_[i] - silence_response_[0]);
      }
    }
  }
}

// The part of the full step that the channel holds: its size from the energy
// where the step rings and the sound has not begun, or is over; its sign from
// what fits better.
float DsdPcmStage::FitGain(const float* pcm, int channel, Mode mode) const {
  const float delay = converter_.delay();
  const int up = static_cast<int>(std::ceil(delay));
  const int down = static_cast<int>(std::floor(delay));
  const int margin = std::max(1, static_cast<int>(std::ceil(delay * 0.1f)));
  const std::vector<float>& response = mode == kStart ? step_response_ : silence_response_;
  auto sample = [&](int i) { return pcm[i * channels_ + channel]; };

  float energy = 0, reference = 0;
  const int quiet_begin = mode == kStart ? 0 : up + margin;
  const int quiet_end = mode == kStart ? down - margin : 2 * up;
  for (int i = quiet_begin; i < quiet_end; ++i) {
    energy += sample(i) * sample(i);
    reference += response[i] * response[i];
  }
  if (!(reference > 0)) return 0;
  const float gain = std::sqrt(energy / reference);

  float error = 0, error_when_negative = 0;
  const int fit_begin = mode == kStart ? 0 : up;
  const int fit_end = mode == kStart ? down : 2 * up;
  for (int i = fit_begin; i < fit_end; ++i) {
    float difference = sample(i) - gain * response[i];
    float sum = sample(i) + gain * response[i];
    error += difference * difference;
    error_when_negative += sum * sum;
  }
  return error > error_when_negative ? -gain : gain;
}

}  // namespace playcore
