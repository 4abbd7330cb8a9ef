#include "dsp/plugins/system_volume.h"

#include <algorithm>
#include <string>

#include "dsp/plugins/alsa_volume.h"
#include "platform/base/lock.h"
#include "platform/base/settings.h"

namespace dsp {
namespace {

constexpr double kFloor = 0.05;
constexpr int kChannelFloor = 3276;  // the same of 65535

// For machines without a sound card, and for tests.
class ProcessVolume : public SystemVolume {
 public:
  bool HasMaster() override { return true; }
  bool IsMuted() override { return false; }
  std::optional<double> GetMaster() override { return master_; }
  void SetMaster(double volume) override { master_ = volume; }
  std::optional<Channels> GetChannels() override { return {}; }
  void SetChannels(Channels) override {}

 private:
  static inline double master_ = 0.5;
};

uint16_t ScaleChannel(uint16_t volume, double factor) {
  const int scaled = static_cast<int>(std::min(volume * factor, 65535.0));
  return static_cast<uint16_t>(factor < 1 ? std::max(scaled, kChannelFloor) : scaled);
}

}  // namespace

std::unique_ptr<SystemVolume> OpenSystemVolume() {
  std::string sound = base::GetSetting("SOUND", "alsa");
  std::unique_ptr<SystemVolume> volume;
  if (sound == "alsa") sound += ":default";
  if (sound.starts_with("alsa:")) volume = OpenAlsaVolume(sound.substr(5));
  return volume ? std::move(volume) : std::make_unique<ProcessVolume>();
}

void ScaleVolume(SystemVolume& volume, double factor) {
  if (volume.HasMaster()) {
    if (volume.IsMuted()) return;
    const std::optional<double> master = volume.GetMaster();
    if (!master || (factor < 1 && *master <= kFloor)) return;
    const double scaled = *master * factor;
    volume.SetMaster(std::min(factor < 1 ? std::max(scaled, kFloor) : scaled, 1.0));
    return;
  }
  const std::optional<SystemVolume::Channels> channels = volume.GetChannels();
  if (!channels) return;
  if (factor < 1 && std::min(channels->left, channels->right) <= kChannelFloor) return;
  volume.SetChannels({ScaleChannel(channels->left, factor), ScaleChannel(channels->right, factor)});
}

void ScaleSystemVolume(double factor) {
  static base::Lock lock;  // reading and writing back are one step
  base::AutoLock hold(lock);
  ScaleVolume(*OpenSystemVolume(), factor);
}

}  // namespace dsp
