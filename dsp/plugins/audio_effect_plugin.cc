/*
 * Runs blocks of PCM through a chain of effects chosen by flags when the plug-in is made. Loading
 * creates the chosen effects and gives them their settings; each block is then turned into floats,
 * passed down the chain and written back in its own sample format. Effects may hold frames back,
 * so a block can yield none. The count of held frames lets unloading put silence in their place.
 * Loading, unloading, flushing and processing take the same lock.
 */
#include "dsp/plugins/audio_effect_plugin.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <exception>
#include <utility>

#include "dsp/plugins/orvex_ir.h"
#include "dsp/plugins/sample_converters.h"
#include "dsp/plugins/system_volume.h"

namespace dsp {
namespace {

constexpr float kBassLevel = 0.5f;
constexpr double kBassCompensation = 1.5;  // the bass enhancer lowers the rest
constexpr int kLargeRoom = 2;
constexpr float kHighestGain = 100;  // dB

}  // namespace

AudioEffectPlugin::AudioEffectPlugin(uint32_t effects, std::wstring impulse_response)
    : effects_(effects), impulse_response_(std::move(impulse_response)) {}

AudioEffectPlugin::~AudioEffectPlugin() { AudioEffectPlugin::unLoad(); }

// May run again while loaded: effects that exist are kept, and only their settings are applied
// anew.
bool AudioEffectPlugin::load() try {
  base::AutoLock hold(lock_);
  // Comes first because it can refuse: a missing file then leaves no effects behind and the
  // system's volume unraised.
  if (Has(kImpulseResponse) && !convolution_) {
    if (!OrvexIR::Get()->LoadIRKernel(impulse_response_, this)) return false;
    convolution_.emplace();
  }
  CreateEffects();
  ApplySettings();
  // Must follow ApplySettings, since it replaces the smart volume's ratio and gains.
  if (Has(kVirtualizer)) ApplyVirtualizerPreset();
  return true;
} catch (const std::exception&) {
  return false;
}

void AudioEffectPlugin::CreateEffects() {
  if (Has(kSurround) && !surround_) surround_.emplace();
  if (Has(kBass | kBassTone) && !bass_) bass_.emplace();
  if (Has(kSmartVolume) && !smart_volume_) smart_volume_.emplace();
  if (Has(kEqualizer) && !equalizer_) equalizer_.emplace();
  if (Has(kLimiters) && !limiters_) limiters_.emplace();
  if (Has(kVirtualizer) && !virtualizer_) virtualizer_.emplace();
}

void AudioEffectPlugin::ApplySettings() {
  if (surround_) surround_->SetLevel(1);
  if (bass_) {
    bass_->SetMode(BassEnhancer::kFixedGain);
    bass_->SetLevel(kBassLevel);
    bass_->SetCentreFrequency(1);
    bass_->SetToneCurve(Has(kBassTone));
    // With the tone curve alone the effect exists but its enhancer is off, so the volume needs no
    // compensation either.
    bass_->Enable(Has(kBass));
    // The flag keeps a second load from raising the volume again, and tells unLoad whether there
    // is anything to take back.
    if (Has(kBass) && !volume_raised_for_bass_) {
      ScaleSystemVolume(kBassCompensation);
      volume_raised_for_bass_ = true;
    }
  }
  if (smart_volume_) {
    smart_volume_->SetRatio(3);
    smart_volume_->SetGain(Has(kBassTone) ? 1.5f : 1.0f);
    smart_volume_->SetMaxGain(Has(kBassTone) ? 1.3f : 2.0f);
  }
}

void AudioEffectPlugin::ApplyVirtualizerPreset() {
  if (equalizer_) {
    equalizer_->SetPreamp(-1);
    constexpr float kGains[] = {3, 4, 3, 0, 0, 2, 3, 4, 5, 6};
    for (int band = 0; band < GraphicEqualizer10::kBands; ++band) {
      equalizer_->SetBandGain(band, kGains[band]);
    }
  }
  if (smart_volume_) {
    smart_volume_->SetMaxGain(2.5f);
    smart_volume_->SetRatio(3);
    smart_volume_->SetGain(1.5f);
  }
}

// Harmless when repeated, as happens when the destructor follows an explicit unload: counts, flags
// and effects are already cleared.
bool AudioEffectPlugin::unLoad() {
  base::AutoLock hold(lock_);
  // Frames still inside the effects vanish with them. If 3072 were waiting, 3072 frames of silence
  // go out first and later sound keeps its delay.
  behind_.PushSilence(std::exchange(waiting_, 0));
  surround_.reset();
  smart_volume_.reset();
  bass_.reset();
  // A new enhancer has to be configured even if the stream's format stays the same. No block has
  // zero channels, so the empty format never matches one.
  bass_format_ = {};
  if (volume_raised_for_bass_) ScaleSystemVolume(1 / kBassCompensation);
  volume_raised_for_bass_ = false;
  virtualizer_.reset();
  virtualizer_format_ = {};
  limiters_.reset();
  equalizer_.reset();
  if (convolution_) OrvexIR::Get()->ReleaseOwner(this);
  convolution_.reset();
  return true;
}

// The record is the preamp followed by the ten band gains, 44 bytes in all. It is checked as a
// whole before the first gain is set, so a refused one changes nothing.
bool AudioEffectPlugin::SetPersistenceData(const void* data, int size) {
  float gains[1 + GraphicEqualizer10::kBands];
  if (!data || size != sizeof(gains)) return false;
  std::memcpy(gains, data, sizeof(gains));
  for (float gain : gains) {
    if (!std::isfinite(gain) || gain > kHighestGain)
      return false;  // would silence all that follows
  }
  base::AutoLock hold(lock_);
  if (!equalizer_) return false;
  equalizer_->SetPreamp(gains[0]);
  for (int band = 0; band < GraphicEqualizer10::kBands; ++band) {
    equalizer_->SetBandGain(band, gains[1 + band]);
  }
  return true;
}

void AudioEffectPlugin::flush() {
  base::AutoLock hold(lock_);
  if (surround_) surround_->Reset();
  if (smart_volume_) smart_volume_->Reset();
  if (equalizer_) equalizer_->ClearHistory();
  if (limiters_) limiters_->Reset();
  if (virtualizer_) virtualizer_->Reset();
  if (convolution_) convolution_->Reset();
  if (bass_) bass_->RingOut();
  bass_format_ = {};  // the next block sets it up anew
  work_ = std::vector<float>();
  // After a jump in the stream there is no place to keep, so neither the held frames nor the
  // silence for them count any longer.
  waiting_ = 0;
  behind_.Clear();
}

// Returns the frames now in data, 0 while the effects are still gathering, or -1 after an
// exception. Blocks that are empty or of an unknown sample size come back untouched with their own
// count.
int AudioEffectPlugin::process(void* data, int channels, int frames, int bits_per_sample,
                               int sample_rate) try {
  base::AutoLock hold(lock_);
  if (frames <= 0 || channels <= 0) return frames;
  const size_t count = static_cast<size_t>(frames) * channels;
  if (work_.size() < count) work_.resize(2 * count);  // with room for longer blocks
  if (!ConvertToFloat(data, bits_per_sample, work_.data(), frames * channels)) return frames;
  const Format format = {sample_rate, channels};
  // The queue is made for one channel count, so a new format drops what it holds.
  if (std::exchange(format_, format) != format) {
    waiting_ = 0;
    behind_ = SampleFifo(channels, 0);
  }
  int ready = RunChain(work_.data(), frames, format);
  if (ready == 0) waiting_ += frames;
  // While anything is queued, new output has to line up behind it. At most one block's worth is
  // taken, which is what the caller's buffer holds, and the queue also fills in when the chain
  // yields nothing.
  if (behind_.frames() > 0) {
    behind_.Push(work_.data(), ready);
    ready = behind_.Pop(work_.data(), frames);
  }
  if (ready > 0) ConvertFromFloat(work_.data(), data, bits_per_sample, ready * channels);
  return ready;
} catch (const std::exception&) {
  return -1;
}

// An effect that has no frames ready ends the chain.
int AudioEffectPlugin::RunChain(float* samples, int frames, Format format) {
  if (surround_) {
    surround_->SetChannels(format.channels);
    surround_->SetSampleRate(format.rate);
    frames = surround_->Process(samples, frames);
    if (frames <= 0) return frames;
  }
  if (bass_) frames = RunBass(samples, frames, format);
  if (frames <= 0) return frames;
  if (virtualizer_) frames = RunVirtualizer(samples, frames, format);
  if (frames <= 0) return frames;
  if (smart_volume_) {
    smart_volume_->SetChannels(format.channels);
    smart_volume_->SetSampleRate(format.rate);
    frames = smart_volume_->Process(samples, frames);
    if (frames <= 0) return frames;
  }
  if (equalizer_) equalizer_->Process(samples, frames, format.rate, format.channels);
  if (convolution_ && format.channels == 2) {
    // Fetched for each block, because the response is shared and another plug-in may have loaded a
    // different one.
    convolution_->SetKernel(OrvexIR::Get()->kernel());
    frames = convolution_->Process(samples, frames);
    if (frames <= 0) return frames;
  }
  if (limiters_) limiters_->Process(samples, frames, format.channels);
  return frames;
}

int AudioEffectPlugin::RunBass(float* samples, int frames, Format format) {
  if (format != bass_format_) {
    // The format is remembered only on success, so a refused one passes unchanged and is tried
    // again with the next block.
    if (!bass_->Configure(format.rate, format.channels)) return frames;
    bass_format_ = format;
  }
  return bass_->Process(samples, frames);
}

int AudioEffectPlugin::RunVirtualizer(float* samples, int frames, Format format) {
  if (format != virtualizer_format_) {
    // Remembered before the outcome is known: a refused format is not tried again on each block,
    // and virtualizer_ready_ lets its frames pass.
    virtualizer_format_ = format;
    virtualizer_ready_ = virtualizer_->Setup(format.rate, format.channels, kLargeRoom);
  }
  return virtualizer_ready_ ? virtualizer_->Process(samples, frames) : frames;
}

}  // namespace dsp
