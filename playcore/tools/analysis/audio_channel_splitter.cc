#include "playcore/tools/analysis/audio_channel_splitter.h"

#include <numeric>

#include "playcore/tools/analysis/audio_sample.h"

namespace playcore {

int AudioChannelSplitter::GetRequiredFrames(int sample_rate) {
  int64_t frames = 1;
  for (const Output& output : outputs_) {
    frames = std::lcm(frames, int64_t{output.receiver->GetRequiredFrames(sample_rate)});
    if (frames > INT32_MAX) return -1;
  }
  return static_cast<int>(frames);
}

bool AudioChannelSplitter::Receive(IAudioSample* block) {
  const int channels = block->GetChannels();
  const int frames = block->GetFrameCount();
  const int16_t* in = SamplesOf(block);
  for (const auto& [channel, receiver] : outputs_) {
    if (channel < 0 || channel >= channels) continue;
    const auto mono = AudioSample::Create(16, 1, block->GetSampleRate(), frames);
    if (!mono) return false;
    int16_t* out = SamplesOf(mono.get());
    for (int i = 0; i < frames; ++i) out[i] = in[i * channels + channel];
    if (!receiver->Receive(mono.get())) return false;
  }
  return true;
}

}  // namespace playcore
