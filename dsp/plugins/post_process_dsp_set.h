// The post-process engine as a processing object of the player.
//
// Process and Flush run on the player's audio thread, LoadPreset on the host's;
// a preset never changes within a block.
#pragma once

#include "common/unknown.h"
#include "dsp/engine/post_fx_engine.h"
#include "dsp/include/external_dsp_set.h"
#include "platform/base/lock.h"

namespace dsp {

class PostProcessDSPSet : public zenmo::Implements<IExternalDSPSet> {
 public:
  PostProcessDSPSet();

  void LoadPreset(int preset);

  // IUnknown only: the wrapper alone hands the other face out.
  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override {
    return zenmo::Unknown::NonDelegatingQueryInterface(iid, out);
  }

  bool Flush() override;
  // False for all but 16-bit samples in and out. The output holds no frames
  // while the reverb gathers its next block.
  bool Process(void* input, int input_size, void* output, int* output_size, int sample_rate,
               int channels, int bits_per_sample, int float_output) override;

 private:
  base::Lock lock_;
  PostFxEngine engine_;
};

}  // namespace dsp
