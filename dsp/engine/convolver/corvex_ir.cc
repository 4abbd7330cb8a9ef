#include "dsp/engine/convolver/corvex_ir.h"

#include <sndfile.h>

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

}  // namespace

void COrvexIR::Clear() {
  for (PeakLimiter& limiter : limiters_) limiter.Reset();
  convolver_.Unload();
}

void COrvexIR::Reset() {
  input_.Clear();
  output_.Clear();
  convolver_.Reset();
  for (PeakLimiter& limiter : limiters_) limiter.Reset();
}

bool COrvexIR::SetKernel(const float* samples, int frames, int channels) try {
  if (frames <= 0 || (channels != 1 && channels != 2)) return false;
  Clear();
  return !samples || LoadKernel({samples, static_cast<size_t>(frames) * channels}, channels);
} catch (const std::bad_alloc&) {
  return false;
}

bool COrvexIR::LoadKernelFile(const std::string& path) try {
  Clear();
  if (path.empty()) return true;
  SF_INFO info{};
  std::unique_ptr<SNDFILE, CloseFile> file(sf_open(path.c_str(), SFM_READ, &info));
  if (!file || (info.channels != 1 && info.channels != 2)) return false;
  if (info.frames < 16 || info.frames > kMaxFileFrames) return false;
  std::vector<float> samples(info.frames * info.channels);
  if (sf_readf_float(file.get(), samples.data(), info.frames) != info.frames) return false;
  return LoadKernel(samples, info.channels);
} catch (const std::bad_alloc&) {
  return false;
}

bool COrvexIR::LoadKernel(std::span<const float> samples, int channels) {
  size_t frames = samples.size() / channels;
  if (frames < 2) return false;
  for (float sample : samples) {
    if (!std::isfinite(sample)) return false;  // would silence everything
  }
  bool loaded;
  if (channels == 1) {
    loaded = convolver_.Load(samples, samples, kKernelGain);
  } else {
    std::vector<float> left(frames), right(frames);
    for (size_t i = 0; i < frames; ++i) {
      left[i] = samples[2 * i];
      right[i] = samples[2 * i + 1];
    }
    loaded = convolver_.Load(left, right, kKernelGain);
  }
  if (loaded) Reset();
  return loaded;
}

template <class Sample>
int COrvexIR::ProcessBlocks(Sample* samples, int frames, bool limit) {
  if (!convolver_.loaded() || !input_.Push(samples, frames)) return frames;
  while (input_.frames() >= kBlock) {
    float* block = input_.data();
    convolver_.Process(block);
    for (int i = 0; limit && i < 2 * kBlock; ++i) block[i] = limiters_[i % 2].Process(block[i]);
    output_.Push(block, kBlock);
    input_.Drop(kBlock);
  }
  return output_.Pop(samples, frames);
}

int COrvexIR::Process(float* samples, int frames) { return ProcessBlocks(samples, frames, false); }

int COrvexIR::Process(int16_t* samples, int frames) { return ProcessBlocks(samples, frames, true); }

}  // namespace dsp
