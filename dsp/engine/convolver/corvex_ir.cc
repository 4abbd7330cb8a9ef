/*
 * Turns sound files or samples in memory into partitioned responses and runs audio through them.
 * Loading is static and touches no convolver, so a kernel can be made first and handed to
 * SetKernel later. Process lets the queue gather full blocks for the convolver, and passes audio
 * through the same queue while no kernel is set.
 */
#include "dsp/engine/convolver/corvex_ir.h"

#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>
#include <vector>

namespace dsp {
namespace {

constexpr int kBlock = StereoConvolver::kBlock;
constexpr float kKernelGain = 0.5f;

struct CloseFile {
  void operator()(SNDFILE* file) const { sf_close(file); }
};

// A last frame that is incomplete is dropped: 5 samples of two channels give 2 frames.
std::vector<float> Channel(std::span<const float> samples, int channels, int channel) {
  std::vector<float> result(samples.size() / channels);
  for (size_t i = 0; i < result.size(); ++i) result[i] = samples[i * channels + channel];
  return result;
}

}  // namespace

COrvexIR::Kernel COrvexIR::LoadKernel(std::span<const float> samples, int channels) try {
  if ((channels != 1 && channels != 2) || samples.size() < 2u * channels) return {};
  // Any comparison with NaN is false, so asking for "at most" refuses it along with infinities.
  const auto is_sound = [](float sample) { return std::abs(sample) <= kLoudestSample; };
  if (!std::ranges::all_of(samples, is_sound)) return {};  // nor is what is no number
  Kernel kernel;
  for (int c = 0; c < channels; ++c) {
    kernel[c] =
        std::make_shared<PartitionedResponse>(Channel(samples, channels, c), kBlock, kKernelGain);
  }
  // Both sides point to the same spectra, which are thus held once.
  if (channels == 1) kernel[1] = kernel[0];
  return kernel;
} catch (const std::bad_alloc&) {
  return {};
}

COrvexIR::Kernel COrvexIR::LoadKernelFile(const std::string& path) try {
  SF_INFO info{};
  std::unique_ptr<SNDFILE, CloseFile> file(sf_open(path.c_str(), SFM_READ, &info));
  if (!file || (info.channels != 1 && info.channels != 2)) return {};
  // Checked before the buffer is made, so a header can ask for 32 MiB of samples at most.
  if (info.frames < 16 || info.frames > kMaxFileFrames) return {};
  std::vector<float> samples(info.frames * info.channels);
  if (sf_readf_float(file.get(), samples.data(), info.frames) != info.frames) return {};
  return LoadKernel(samples, info.channels);
} catch (const std::bad_alloc&) {
  return {};
}

void COrvexIR::SetKernel(const Kernel& kernel) {
  // Compares pointers, not contents: the same file loaded twice counts as another kernel and
  // restarts the convolver.
  if (kernel == kernel_) return;
  convolver_.Load(kernel);
  kernel_ = kernel;
}

void COrvexIR::Reset() {
  queue_.Clear();
  convolver_.Reset();
  for (PeakLimiter& limiter : limiters_) limiter.Reset();
}

int COrvexIR::Process(float* samples, int frames) {
  if (!convolver_.loaded()) return queue_.Pass(samples, frames);
  return queue_.Process(samples, frames, [this](float* block) { convolver_.Process(block); });
}

int COrvexIR::Process(int16_t* samples, int frames) {
  if (!convolver_.loaded()) return queue_.Pass(samples, frames);
  return queue_.Process(samples, frames, [this](float* block) {
    convolver_.Process(block);
    // Interleaved samples, so even ones go to the left limiter and odd ones to the right. It comes
    // after the convolution, which can exceed full scale.
    for (int i = 0; i < 2 * kBlock; ++i) block[i] = limiters_[i % 2].Process(block[i]);
  });
}

}  // namespace dsp
