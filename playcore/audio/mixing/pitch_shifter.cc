/*
 * Feeds PCM as floats through SoundTouch and writes the result back in the caller's format.
 * SoundTouch gives frames out later than it takes them, so held_frames_ counts the difference:
 * Process adds what goes in, Receive subtracts what comes out, and Drain fetches the rest at the
 * end. One lock covers the SoundTouch object and that count, because the pitch may change while a
 * block is processed.
 */
#include "playcore/audio/mixing/pitch_shifter.h"

#include <SoundTouch.h>

#include <algorithm>
#include <vector>

#include "common/pcm_conversion.h"

namespace playcore {
namespace {

// SoundTouch throws for more, and with 16 channels it ends the process.
constexpr int kHighestRate = 192'000;
constexpr int kMostChannels = 15;

// The step in which Drain pushes silence in.
constexpr int kSilenceFrames = 256;

bool CanShift(const PcmFormat& format) {
  return format.sample_rate > 0 && format.sample_rate <= kHighestRate && format.channels > 0 &&
         format.channels <= kMostChannels && zenmo::IsSupportedSampleBits(format.bits());
}

// An octave has 12 semitones, so 25 gives 3 and -100 gives -12.
double Semitones(int pitch) { return pitch * 12 / 100.0; }

}  // namespace

PitchShifter::PitchShifter() = default;
PitchShifter::~PitchShifter() = default;

void PitchShifter::SetPitch(int pitch) {
  base::AutoLock hold(lock_);
  pitch_ = std::clamp(pitch, -100, 100);
  // Before the first block there is no SoundTouch object; Configure then takes the value from
  // pitch_.
  if (sound_touch_) sound_touch_->setPitchSemiTones(Semitones(pitch_));
}

int PitchShifter::Process(void* data, int frames, const PcmFormat& format) {
  if (!data || frames <= 0 || !CanShift(format)) return frames;
  base::AutoLock hold(lock_);
  Configure(format);
  const int count = frames * format.channels;
  zenmo::ConvertPcmSamples(data, count, format.bits(), format.is_float, floats_.Reserve(count), 32,
                           true);
  // SoundTouch copies the samples into its own queue, so Receive can reuse floats_ at once.
  sound_touch_->putSamples(floats_.get(), frames);
  held_frames_ += frames;
  return Receive(data, frames);
}

std::span<const uint8_t> PitchShifter::Drain() {
  base::AutoLock hold(lock_);
  // Also covers the time before the first block, when sound_touch_ is null.
  if (held_frames_ == 0) return {};
  // SoundTouch's own flush gives up too early at high rates.
  const std::vector<float> silence(kSilenceFrames * format_.channels);
  while (static_cast<int>(sound_touch_->numSamples()) < held_frames_) {
    sound_touch_->putSamples(silence.data(), kSilenceFrames);
  }
  // Worked out before Receive, which lowers held_frames_.
  const size_t size = static_cast<size_t>(held_frames_) * format_.frame_bytes();
  Receive(rest_.Reserve(size), held_frames_);
  // Drops the surplus silence, so that it can't come out at the head of the next stream.
  sound_touch_->clear();
  return {rest_.get(), size};
}

void PitchShifter::Clear() {
  base::AutoLock hold(lock_);
  if (sound_touch_) sound_touch_->clear();
  held_frames_ = 0;
}

int PitchShifter::held_frames() {
  base::AutoLock hold(lock_);
  return held_frames_;
}

void PitchShifter::Configure(const PcmFormat& format) {
  if (!sound_touch_) {
    sound_touch_ = std::make_unique<soundtouch::SoundTouch>();
    sound_touch_->setRate(1);
    sound_touch_->setTempo(1);
    sound_touch_->setPitchSemiTones(Semitones(pitch_));
    sound_touch_->setSetting(SETTING_USE_QUICKSEEK, 0);
    sound_touch_->setSetting(SETTING_USE_AA_FILTER, 1);
    sound_touch_->setSetting(SETTING_AA_FILTER_LENGTH, 32);
    sound_touch_->setSetting(SETTING_SEQUENCE_MS, 60);
    sound_touch_->setSetting(SETTING_SEEKWINDOW_MS, 15);
    sound_touch_->setSetting(SETTING_OVERLAP_MS, 8);
  }
  // Samples of another layout can't be mixed with those inside, which are dropped. A new width
  // alone drops nothing, as SoundTouch only sees floats.
  if (format.channels != format_.channels || format.sample_rate != format_.sample_rate) {
    sound_touch_->setChannels(format.channels);
    sound_touch_->setSampleRate(format.sample_rate);
    sound_touch_->clear();
    held_frames_ = 0;
  }
  format_ = format;
}

int PitchShifter::Receive(void* data, int frames) {
  float* floats = floats_.Reserve(frames * format_.channels);
  const int received = static_cast<int>(sound_touch_->receiveSamples(floats, frames));
  zenmo::ConvertPcmSamples(floats, received * format_.channels, 32, true, data, format_.bits(),
                           format_.is_float);
  held_frames_ -= received;
  return received;
}

}  // namespace playcore
