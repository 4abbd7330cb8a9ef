/*
 * Splits interleaved blocks into channels, convolves each with its own convolver and puts them
 * back in place.
 */
#include "dsp/engine/convolver/stereo_convolver.h"

namespace dsp {

void StereoConvolver::Load(const Responses& responses) {
  // Both go before either is made: should the second one throw, loaded() is false and no old
  // response remains.
  for (auto& channel : channels_) channel.reset();
  for (int c = 0; c < 2; ++c) {
    if (responses[c]) channels_[c].emplace(responses[c]);
  }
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
