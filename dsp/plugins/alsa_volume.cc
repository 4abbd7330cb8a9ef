#include "dsp/plugins/alsa_volume.h"

#include <alsa/asoundlib.h>

#include <algorithm>
#include <cmath>

namespace dsp {
namespace {

constexpr snd_mixer_selem_channel_id_t kLeft = SND_MIXER_SCHN_FRONT_LEFT;
constexpr snd_mixer_selem_channel_id_t kRight = SND_MIXER_SCHN_FRONT_RIGHT;

struct CloseMixer {
  void operator()(snd_mixer_t* mixer) const { snd_mixer_close(mixer); }
};
using Mixer = std::unique_ptr<snd_mixer_t, CloseMixer>;

// "plughw:1,0" plays on the card "hw:1".
std::string CardOf(const std::string& device) {
  const size_t colon = device.find(':');
  if (colon == device.npos) return device;
  return "hw" + device.substr(colon, device.find(',') - colon);
}

class AlsaVolume : public SystemVolume {
 public:
  explicit AlsaVolume(Mixer mixer)
      : mixer_(std::move(mixer)), master_(Find("Master")), wave_(Find("PCM")) {}

  bool HasMaster() override { return master_; }

  bool IsMuted() override {
    int on = 1;
    if (snd_mixer_selem_has_playback_switch(master_)) {
      snd_mixer_selem_get_playback_switch(master_, kLeft, &on);
    }
    return !on;
  }

  std::optional<double> GetMaster() override { return Get(master_, kLeft); }
  void SetMaster(double volume) override {
    snd_mixer_selem_set_playback_volume_all(master_, ToSteps(master_, volume));
  }

  std::optional<Channels> GetChannels() override {
    if (!wave_) return {};
    const std::optional<double> left = Get(wave_, kLeft);
    const std::optional<double> right =
        snd_mixer_selem_is_playback_mono(wave_) ? left : Get(wave_, kRight);
    if (!left || !right) return {};
    return Channels{static_cast<uint16_t>(*left * 65535), static_cast<uint16_t>(*right * 65535)};
  }
  void SetChannels(Channels volume) override {
    snd_mixer_selem_set_playback_volume(wave_, kLeft, ToSteps(wave_, volume.left / 65535.0));
    snd_mixer_selem_set_playback_volume(wave_, kRight, ToSteps(wave_, volume.right / 65535.0));
  }

 private:
  // Null when the card has no such control.
  snd_mixer_elem_t* Find(const char* name) {
    snd_mixer_selem_id_t* id;
    snd_mixer_selem_id_alloca(&id);
    snd_mixer_selem_id_set_name(id, name);
    snd_mixer_elem_t* element = snd_mixer_find_selem(mixer_.get(), id);
    return element && snd_mixer_selem_has_playback_volume(element) ? element : nullptr;
  }

  static long ToSteps(snd_mixer_elem_t* element, double volume) {
    long lowest = 0, highest = 0;
    snd_mixer_selem_get_playback_volume_range(element, &lowest, &highest);
    return lowest + std::lround(volume * (highest - lowest));
  }

  static std::optional<double> Get(snd_mixer_elem_t* element,
                                   snd_mixer_selem_channel_id_t channel) {
    long lowest = 0, highest = 0, steps = 0;
    snd_mixer_selem_get_playback_volume_range(element, &lowest, &highest);
    if (highest <= lowest) return {};
    if (snd_mixer_selem_get_playback_volume(element, channel, &steps) < 0) return {};
    return std::clamp(double(steps - lowest) / (highest - lowest), 0.0, 1.0);
  }

  const Mixer mixer_;
  snd_mixer_elem_t* const master_;
  snd_mixer_elem_t* const wave_;
};

}  // namespace

std::unique_ptr<SystemVolume> OpenAlsaVolume(const std::string& device) {
  int card = -1;  // without any, opening would fill standard error
  if (snd_card_next(&card) < 0 || card < 0) return nullptr;

  snd_mixer_t* opened = nullptr;
  if (snd_mixer_open(&opened, 0) < 0) return nullptr;
  Mixer mixer(opened);
  if (snd_mixer_attach(opened, CardOf(device).c_str()) < 0 ||
      snd_mixer_selem_register(opened, nullptr, nullptr) < 0 || snd_mixer_load(opened) < 0) {
    return nullptr;
  }
  return std::make_unique<AlsaVolume>(std::move(mixer));
}

}  // namespace dsp
