#include "dsp/engine/convolver/stereo_convolver.h"

namespace dsp {

bool StereoConvolver::Load(std::span<const float> left, std::span<const float> right, float gain) {
  Unload();
  if (left.empty() || right.empty()) return false;
  channels_[0].emplace(left, kBlock, gain);
  channels_[1].emplace(right, kBlock, gain);
  return true;
}

void StereoConvolver::Reset() {
  for (auto& channel : channels_) {
    if (channel) channel->Reset();
  }
}

void StereoConvolver::Process(float* frames) {
  if (!loaded()) return;
  for (int c = 0; c < 2; ++c) {
    for (int i = 0; i < kBlock; ++i) samples_[i] = frames[2 * i + c];
    channels_[c]->Process(samples_.data(), samples_.data());
    for (int i = 0; i < kBlock; ++i) frames[2 * i + c] = samples_[i];
  }
}

}  // namespace dsp
