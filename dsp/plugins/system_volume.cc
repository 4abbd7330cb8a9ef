/*
 * Opens a mixer control as the sound setting says and multiplies its amplitude by a factor. When
 * no ALSA mixer opens, a position kept in this process takes its place. ScaleSystemVolume opens
 * the control anew each time, under one lock that covers reading and writing.
 */
#include "dsp/plugins/system_volume.h"

#include <algorithm>
#include <string>
#include <vector>

#include "dsp/plugins/alsa_volume.h"
#include "platform/base/lock.h"
#include "platform/base/settings.h"

namespace dsp {
namespace {

constexpr double kFloor = 0.05;

// For machines without a sound card, and for tests.
class ProcessVolume : public VolumeControl {
 public:
  int CountChannels() override { return 1; }
  std::optional<double> Get(int) override { return position_; }
  void Set(int, double position) override { position_ = position; }

 private:
  // Static, because each OpenSystemVolume may make a new object and the position must outlive it.
  static inline double position_ = 0.5;
};

}  // namespace

SystemVolume OpenSystemVolume() {
  std::string sound = base::GetSetting("SOUND", "alsa");
  std::optional<SystemVolume> volume;
  // Plain "alsa" means the default card; what follows the colon is the name to open.
  if (sound == "alsa") sound += ":default";
  if (sound.starts_with("alsa:")) volume = OpenAlsaVolume(sound.substr(5));
  return volume ? std::move(*volume) : SystemVolume{std::make_unique<ProcessVolume>(), nullptr};
}

void ScaleVolume(const SystemVolume& volume, double factor) {
  VolumeControl* control = volume.master ? volume.master.get() : volume.wave.get();
  if (!control || volume.muted) return;
  // All are read first: a control may have one value for several channels.
  std::vector<double> positions;
  for (int channel = 0; channel < control->CountChannels(); ++channel) {
    const std::optional<double> position = control->Get(channel);
    // Nothing is written yet, so an unreadable channel leaves all as they were. Without a master,
    // one channel at the floor stops the whole lowering; a master's channel at the floor is merely
    // passed over below.
    if (!position || (!volume.master && factor < 1 && *position <= kFloor)) return;
    positions.push_back(*position);
  }
  for (int channel = 0; channel < std::ssize(positions); ++channel) {
    if (factor < 1 && positions[channel] <= kFloor) continue;
    const double scaled = control->Scale(positions[channel], factor);
    control->Set(channel, std::clamp(scaled, factor < 1 ? kFloor : 0, 1.0));
  }
}

void ScaleSystemVolume(double factor) {
  static base::Lock lock;  // reading and writing back are one step
  base::AutoLock hold(lock);
  ScaleVolume(OpenSystemVolume(), factor);
}

}  // namespace dsp
