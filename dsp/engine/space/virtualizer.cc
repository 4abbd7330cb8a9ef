#include "dsp/engine/space/virtualizer.h"

#include <samplerate.h>

#include <new>
#include <vector>

#include "dsp/engine/convolver/stereo_convolver.h"
#include "dsp/engine/sample_fifo.h"
#include "dsp/engine/space/room_responses.h"

namespace dsp {
namespace {

constexpr int kBlock = StereoConvolver::kBlock;

// A rate is a multiple of its family's, and each multiple has its output gain.
struct Rate {
  int family;
  int ratio;
  float gain;
};

Rate FindRate(int rate) {
  for (int family : {44100, 48000}) {
    if (rate == family) return {family, 1, 1.51f};
    if (rate == 2 * family) return {family, 2, 0.89f};
    if (rate == 4 * family) return {family, 4, 0.49f};
  }
  return {};
}

// Empty when the converter fails.
std::vector<float> Resample(const std::vector<float>& response, int ratio) {
  if (ratio == 1) return response;
  std::vector<float> result(response.size() * ratio + 256);
  SRC_DATA data{};
  data.data_in = response.data();
  data.input_frames = static_cast<long>(response.size());
  data.data_out = result.data();
  data.output_frames = static_cast<long>(result.size());
  data.src_ratio = ratio;
  if (src_simple(&data, SRC_SINC_BEST_QUALITY, 1) != 0) return {};
  result.resize(response.size() * ratio);
  return result;
}

}  // namespace

struct Virtualizer::Kernel {
  Kernel(int rate, int type) : rate(rate), type(type) {}

  // False when the responses can't be made.
  bool Build();
  void Reset();

  const int rate;
  const int type;
  const float gain = FindRate(rate).gain;
  SampleFifo input{2};
  SampleFifo output{2};
  StereoConvolver convolvers[2];  // one for each input channel
  std::vector<float> work[2] = {std::vector<float>(2 * kBlock), std::vector<float>(2 * kBlock)};
};

bool Virtualizer::Kernel::Build() {
  const Rate family = FindRate(rate);
  const RoomResponses room = MakeRoomResponses(static_cast<Room>(type), family.family);
  const std::vector<float> near_ear = Resample(room.near_ear, family.ratio);
  const std::vector<float> far_ear = Resample(room.far_ear, family.ratio);
  return convolvers[0].Load(near_ear, far_ear, 1) && convolvers[1].Load(far_ear, near_ear, 1);
}

void Virtualizer::Kernel::Reset() {
  input.Clear();
  output.Clear();
  for (StereoConvolver& convolver : convolvers) convolver.Reset();
}

Virtualizer::Virtualizer() = default;
Virtualizer::~Virtualizer() = default;

bool Virtualizer::Setup(int rate, int channels, int type) try {
  if (channels != 2 || (type != 1 && type != 2) || !FindRate(rate).family) {
    kernel_ = nullptr;
    return false;
  }
  if (kernel_ && kernel_->rate == rate && kernel_->type == type) {
    kernel_->Reset();
    return true;
  }
  kernel_ = nullptr;
  auto kernel = std::make_unique<Kernel>(rate, type);
  if (kernel->Build()) kernel_ = std::move(kernel);
  return kernel_ != nullptr;
} catch (const std::bad_alloc&) {
  return false;
}

void Virtualizer::Reset() {
  if (kernel_) kernel_->Reset();
}

int Virtualizer::Process(float* samples, int frames) {
  if (!kernel_) return frames;
  Kernel& kernel = *kernel_;
  if (!kernel.input.Push(samples, frames)) {
    kernel.input.Clear();
    return 0;
  }
  while (kernel.input.frames() >= kBlock) {
    float* block = kernel.input.data();
    for (int c = 0; c < 2; ++c) {
      for (int i = 0; i < 2 * kBlock; ++i) kernel.work[c][i] = block[i / 2 * 2 + c];
      kernel.convolvers[c].Process(kernel.work[c].data());
    }
    for (int i = 0; i < 2 * kBlock; ++i) {
      block[i] = (kernel.work[0][i] + kernel.work[1][i]) * kernel.gain;
    }
    kernel.output.Push(block, kBlock);
    kernel.input.Drop(kBlock);
  }
  return kernel.output.Pop(samples, frames);
}

}  // namespace dsp
