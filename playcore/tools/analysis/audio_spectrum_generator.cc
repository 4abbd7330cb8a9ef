/*
 * Cuts a mono block into slices of fft_size_ frames, side by side without overlap or window, and
 * sends the magnitudes of each slice's spectrum to the receiver. The kissfft state is made with
 * the first acceptable block and kept for later ones. One spectrum object serves all slices of a
 * block, so a receiver that wants to keep values has to copy them before it returns.
 */
#include "playcore/tools/analysis/audio_spectrum_generator.h"

#include <kiss_fftr.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "playcore/tools/analysis/audio_sample.h"

namespace playcore {
namespace {

class AudioSpectrum : public zenmo::Implements<IAudioSpectrum> {
 public:
  void SetSize(int bins) override {
    // Clears all values too, even when the size stays. A size of 0 or less changes nothing.
    if (bins > 0) magnitudes_.assign(bins, 0);
  }
  int GetSize() override { return static_cast<int>(magnitudes_.size()); }
  int* GetData() override { return magnitudes_.data(); }

 private:
  std::vector<int> magnitudes_;
};

// As a fixed-point transform has it: scaled by 1 / size, and both parts whole numbers.
int Magnitude(const kiss_fft_cpx& bin, double size) {
  // At a size of 1,024 a bin of (5000, 2600) becomes (5, 3), whose length of 5.83 is cut to 5.
  const double real = std::rint(bin.r / size), imaginary = std::rint(bin.i / size);
  return static_cast<int>(std::sqrt(real * real + imaginary * imaginary));
}

}  // namespace

bool AudioSpectrumGenerator::Receive(IAudioSample* block) {
  const int frames = block->GetFrameCount();
  // kissfft would print a complaint about an odd size.
  if (fft_size_ % 2 != 0 || frames < fft_size_ || frames % fft_size_ != 0) return false;
  // The 0 asks for the forward transform. Without memory of ours kissfft allocates its state with
  // malloc, which is why fft_ is released with std::free.
  if (!fft_) fft_.reset(kiss_fftr_alloc(fft_size_, 0, nullptr, nullptr));
  if (!fft_) return false;

  std::vector<float> signal(fft_size_);
  // A real signal needs only half of the spectrum and the middle bin: 513 bins for 1,024 samples.
  std::vector<kiss_fft_cpx> bins(fft_size_ / 2 + 1);
  const auto spectrum = zenmo::Make<AudioSpectrum>();
  for (int first = 0; first < frames; first += fft_size_) {
    // Frames serve as sample indices here, which holds for mono only. The samples keep their
    // 16-bit scale as floats.
    std::copy_n(SamplesOf(block) + first, fft_size_, signal.begin());
    kiss_fftr(fft_.get(), signal.data(), bins.data());
    spectrum->SetSize(static_cast<int>(bins.size()));  // each time: the receiver can change it
    std::ranges::transform(bins, spectrum->GetData(),
                           [this](const kiss_fft_cpx& bin) { return Magnitude(bin, fft_size_); });
    // A refusal drops the rest of the block and travels back up the chain to end the run.
    if (!receiver_->OnSpectrum(spectrum.get())) return false;
  }
  return true;
}

}  // namespace playcore
