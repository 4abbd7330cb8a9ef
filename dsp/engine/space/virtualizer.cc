#include "dsp/engine/space/virtualizer.h"

#include <samplerate.h>

#include <new>
#include <vector>

#include "dsp/engine/block_queue.h"
#include "dsp/engine/convolver/stereo_convolver.h"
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
  void Process(float* block);

  const int rate;
  const int type;
  const float gain = FindRate(rate).gain;
  BlockQueue queue{2, kBlock};
  StereoConvolver convolvers[2];  // one for each input channel
  std::vector<float> work[2] = {std::vector<float>(2 * kBlock), std::vector<float>(2 * kBlock)};
};

bool Virtualizer::Kernel::Build() {
  const Rate family = FindRate(rate);
  const RoomResponses room = MakeRoomResponses(static_cast<Room>(type), family.family);
  const std::vector<float> near_ear = Resample(room.near_ear, family.ratio);
  const std::vector<float> far_ear = Resample(room.far_ear, family.ratio);
  if (near_ear.empty() || far_ear.empty()) return false;
  const auto near = std::make_shared<PartitionedResponse>(near_ear, kBlock, 1);
  const auto far = std::make_shared<PartitionedResponse>(far_ear, kBlock, 1);
  convolvers[0].Load({near, far});
  convolvers[1].Load({far, near});
  return true;
}

void Virtualizer::Kernel::Reset() {
  queue.Clear();
  for (StereoConvolver& convolver : convolvers) convolver.Reset();
}

void Virtualizer::Kernel::Process(float* block) {
  for (int c = 0; c < 2; ++c) {
    for (int i = 0; i < 2 * kBlock; ++i) work[c][i] = block[i / 2 * 2 + c];
    convolvers[c].Process(work[c].data());
  }
  for (int i = 0; i < 2 * kBlock; ++i) block[i] = (work[0][i] + work[1][i]) * gain;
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
  return kernel_->queue.Process(samples, frames, [this](float* block) { kernel_->Process(block); });
}

}  // namespace dsp
