// The built-in plug-in: a selection of this library's own effects (see
// DSPPlugin::Effect), always in the same order:
//
//   surround, bass, virtualiser, smart volume, equaliser, impulse response,
//   limiters
//
// One lock guards it all, so that settings never change within a block.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "dsp/engine/bass/bass_enhancer.h"
#include "dsp/engine/convolver/corvex_ir.h"
#include "dsp/engine/dynamics/limiter_bank.h"
#include "dsp/engine/dynamics/smart_volume.h"
#include "dsp/engine/filters/graphic_equalizer10.h"
#include "dsp/engine/sample_fifo.h"
#include "dsp/engine/space/surround.h"
#include "dsp/engine/space/virtualizer.h"
#include "dsp/include/dsp_plugin.h"
#include "platform/base/at_exit.h"
#include "platform/base/lock.h"

namespace dsp {

class AudioEffectPlugin : public DSPPlugin {
 public:
  AudioEffectPlugin(uint32_t effects, std::wstring impulse_response);
  ~AudioEffectPlugin() override;

  bool Config(HWND) override { return false; }
  const wchar_t* GetName() override { return L"AudioEffect"; }
  const wchar_t* GetDllPath() override { return L""; }

  // False for anything but the equaliser's eleven numbers, and without an equaliser.
  bool SetPersistenceData(const void* data, int size) override;

 protected:
  void flush() override;
  // False when the impulse response's file doesn't exist. A file that can't be
  // read only leaves the convolution out.
  bool load() override;
  bool unLoad() override;
  int process(void* data, int channels, int frames, int bits_per_sample, int sample_rate) override;

 private:
  base::AtExitGuard at_exit_;  // a player's thread may ask for the shared response to the very end

  // What wants to be told of a new format remembers the last one.
  struct Format {
    int rate = 0;
    int channels = 0;
    bool operator==(const Format&) const = default;
  };

  bool Has(uint32_t effects) const { return effects_ & effects; }
  void CreateEffects();
  void ApplySettings();
  void ApplyVirtualizerPreset();

  // Each returns the frames that it wrote.
  int RunChain(float* samples, int frames, Format format);
  int RunBass(float* samples, int frames, Format format);
  int RunVirtualizer(float* samples, int frames, Format format);

  base::Lock lock_;
  const uint32_t effects_;
  const std::wstring impulse_response_;

  std::optional<Surround> surround_;
  std::optional<BassEnhancer> bass_;
  Format bass_format_;
  bool volume_raised_for_bass_ = false;
  std::optional<Virtualizer> virtualizer_;
  Format virtualizer_format_;
  bool virtualizer_ready_ = false;
  std::optional<SmartVolume> smart_volume_;
  std::optional<GraphicEqualizer10> equalizer_;
  std::optional<COrvexIR> convolution_;
  std::optional<LimiterBank> limiters_;

  std::vector<float> work_;
  Format format_;    // of the last block
  int waiting_ = 0;  // frames in the effects
  // Silence for the frames in effects that were unloaded, and what has come after it: the
  // sound stays in its place.
  SampleFifo behind_{1, 0};
};

}  // namespace dsp
