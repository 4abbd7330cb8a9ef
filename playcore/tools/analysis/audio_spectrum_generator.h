// A receiver that turns mono blocks into spectra, with kissfft.
#pragma once

#include <cstdlib>
#include <memory>

#include "common/unknown.h"
#include "playcore/include/audio_information_extracter.h"

struct kiss_fftr_state;

namespace playcore {

class AudioSpectrumGenerator : public zenmo::Implements<IAudioSampleReceiver> {
 public:
  // `fft_size` is positive.
  AudioSpectrumGenerator(scoped_refptr<IAudioSpectrumReceiver> receiver, int fft_size)
      : receiver_(std::move(receiver)), fft_size_(fft_size) {}

  int GetRequiredFrames(int sample_rate) override { return fft_size_; }
  // Refuses a block that is no multiple of the size, and all blocks at an odd size.
  bool Receive(IAudioSample* block) override;

 private:
  const scoped_refptr<IAudioSpectrumReceiver> receiver_;
  const int fft_size_;
  std::unique_ptr<kiss_fftr_state, void (*)(void*)> fft_{nullptr, &std::free};  // made on first use
};

}  // namespace playcore
