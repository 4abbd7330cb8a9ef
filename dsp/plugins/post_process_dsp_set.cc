/*
 * Runs 16-bit stereo through the engine in place, then copies the result if the output is another
 * buffer. One lock keeps LoadPreset and Flush out of a block that Process is working on. Other
 * channel counts, and sample rates for which SetSampleRate answers false, pass through
 * unprocessed.
 */
#include "dsp/plugins/post_process_dsp_set.h"

#include <cstring>

namespace dsp {

PostProcessDSPSet::PostProcessDSPSet() {
  engine_.Switch(PostFxEngine::kGainB, true);
  engine_.Switch(PostFxEngine::kReverbB, true);
}

// -1 switches the reverb off, but the gain is still set and the engine reset.
void PostProcessDSPSet::LoadPreset(int preset) {
  base::AutoLock lock(lock_);
  engine_.Switch(PostFxEngine::kReverbB, preset != -1);
  engine_.gain_b().SetRatio(3);
  engine_.gain_b().SetMaximumGain(3);
  if (preset != -1) {
    // A number outside the list leaves this reverb at preset 0.
    engine_.reverb_b().LoadPreset(0);
    engine_.reverb_b().SetGains(2.0f, 2.6f);
    engine_.reverb_a().LoadPreset(preset);
    engine_.reverb_b().LoadPreset(preset);
  }
  engine_.Reset();
}

bool PostProcessDSPSet::Flush() {
  base::AutoLock lock(lock_);
  engine_.Flush();
  return true;
}

bool PostProcessDSPSet::Process(void* input, int input_size, void* output, int* output_size,
                                int sample_rate, int channels, int bits_per_sample,
                                int float_output) {
  if (bits_per_sample != 16 || float_output != 0) return false;
  if (channels > 0) {
    const int frame_size = 2 * channels;
    // Sizes are in bytes: 10 bytes of stereo are 2 frames, and the 2 bytes left over are dropped.
    int frames = input_size / frame_size;
    base::AutoLock lock(lock_);
    if (engine_.SetSampleRate(sample_rate) && channels == 2) {
      frames = engine_.ProcessB(static_cast<int16_t*>(input), frames);
    }
    input_size = frames * frame_size;
  }
  if (output != input) std::memcpy(output, input, input_size);
  *output_size = input_size;
  return true;
}

}  // namespace dsp
