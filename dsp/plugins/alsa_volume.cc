/*
 * Opens a card's simple mixer and offers its "Master" and "PCM" elements as volume controls, with
 * the mute state of the former. Positions run from 0 to 1, linear in the element's steps, and
 * become steps again on every write. Changes by a factor go through decibels instead, because
 * equal steps need not be equal ratios of loudness.
 */
#include "dsp/plugins/alsa_volume.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/sound/alsa/alsa_mixer.h"

namespace dsp {
namespace {

class AlsaControl : public VolumeControl {
 public:
  // Callers count channels from 0 without gaps, while ALSA's ids may have gaps, so channels_ maps
  // one to the other.
  AlsaControl(sound::AlsaMixer mixer, snd_mixer_elem_t* element)
      : mixer_(std::move(mixer)), element_(element) {
    snd_mixer_selem_get_playback_volume_range(element_, &lowest_, &highest_);
    for (int id = 0; id <= SND_MIXER_SCHN_LAST; ++id) {
      const auto channel = static_cast<snd_mixer_selem_channel_id_t>(id);
      if (snd_mixer_selem_has_playback_channel(element_, channel)) channels_.push_back(channel);
    }
  }

  int CountChannels() override { return static_cast<int>(channels_.size()); }

  std::optional<double> Get(int channel) override {
    long step = 0;
    // An empty range would make PositionOf divide by zero.
    if (highest_ <= lowest_) return {};
    if (snd_mixer_selem_get_playback_volume(element_, channels_[channel], &step) < 0) return {};
    return PositionOf(step);
  }

  void Set(int channel, double position) override {
    const sound::QuietAlsa quiet;
    snd_mixer_selem_set_playback_volume(element_, channels_[channel], StepAt(position));
  }

  // To the nearest step, so that the inverse factor leads back.
  double Scale(double position, double factor) override {
    const std::optional<long> level = LevelOf(StepAt(position));
    if (!level) return position * factor;
    // Silence times any factor stays silence, and the mute value is no level to add decibels to.
    if (*level <= SND_CTL_TLV_DB_GAIN_MUTE) return position;
    // The factor is one of amplitude: 1.5 gives 2000 * log10(1.5), or 352 hundredths. With steps
    // 50 apart, -2000 becomes -1648 and lands on -1650; the inverse asks for -2002 and lands on
    // -2000 again.
    const long wanted = *level + std::lround(2000 * std::log10(factor));
    long step = 0;
    if (snd_mixer_selem_ask_playback_dB_vol(element_, wanted, /*round down*/ -1, &step) < 0) {
      return position;
    }
    const std::optional<long> below = LevelOf(step), above = LevelOf(step + 1);
    const bool up = step < highest_ && below && above && *above - wanted < wanted - *below;
    return PositionOf(step + up);
  }

 private:
  // Over a range of 0 to 87, 0.5 becomes step 44, which reads back as about 0.506.
  long StepAt(double position) const {
    return lowest_ + std::lround(position * (highest_ - lowest_));
  }
  double PositionOf(long step) const {
    return std::clamp(static_cast<double>(step - lowest_) / (highest_ - lowest_), 0.0, 1.0);
  }
  // In hundredths of a decibel; nothing when the control doesn't tell.
  std::optional<long> LevelOf(long step) const {
    long level = 0;
    if (snd_mixer_selem_ask_playback_vol_dB(element_, step, &level) < 0) return {};
    return level;
  }

  const sound::AlsaMixer mixer_;
  // Belongs to the mixer, so it is of use only while mixer_ is held.
  snd_mixer_elem_t* const element_;
  long lowest_ = 0;
  long highest_ = 0;
  std::vector<snd_mixer_selem_channel_id_t> channels_;
};

// Null when the card has no such control.
snd_mixer_elem_t* FindControl(snd_mixer_t* mixer, const char* name) {
  snd_mixer_selem_id_t* id;
  snd_mixer_selem_id_alloca(&id);
  snd_mixer_selem_id_set_name(id, name);
  snd_mixer_elem_t* element = snd_mixer_find_selem(mixer, id);
  return element && snd_mixer_selem_has_playback_volume(element) ? element : nullptr;
}

bool IsMuted(snd_mixer_elem_t* element) {
  // Stays 1 for an element without a switch, which so counts as audible.
  int on = 1;
  if (snd_mixer_selem_has_playback_switch(element)) {
    snd_mixer_selem_get_playback_switch(element, SND_MIXER_SCHN_FRONT_LEFT, &on);
  }
  return !on;
}

}  // namespace

std::optional<SystemVolume> OpenAlsaVolume(const std::string& device) {
  const sound::QuietAlsa quiet;
  const sound::AlsaMixer mixer = sound::OpenAlsaMixer(device);
  if (!mixer) return {};
  SystemVolume volume;
  if (snd_mixer_elem_t* master = FindControl(mixer.get(), "Master")) {
    volume.master = std::make_unique<AlsaControl>(mixer, master);
    volume.muted = IsMuted(master);
  }
  if (snd_mixer_elem_t* wave = FindControl(mixer.get(), "PCM")) {
    volume.wave = std::make_unique<AlsaControl>(mixer, wave);
  }
  return volume;
}

}  // namespace dsp
