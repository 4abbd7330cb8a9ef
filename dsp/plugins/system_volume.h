// The volume that the whole machine plays at. Two effects raise it while they
// are on, to make up for the headroom that they need.
#pragma once

#include <memory>
#include <optional>

namespace dsp {

// One slider of a mixer. Positions go from 0 to 1, in proportion to its steps.
class VolumeControl {
 public:
  virtual ~VolumeControl() = default;

  virtual int CountChannels() = 0;
  // Nothing when it can't be read.
  virtual std::optional<double> Get(int channel) = 0;
  virtual void Set(int channel, double position) = 0;
  // Where the sound has `factor` times the amplitude that it has at `position`. The
  // steps of a real card are decibels.
  virtual double Scale(double position, double factor) { return position * factor; }
};

// The machine's controls: a master, and beneath it that of the wave output, for
// machines without a master. Either may be null.
struct SystemVolume {
  std::unique_ptr<VolumeControl> master;
  std::unique_ptr<VolumeControl> wave;
  bool muted = false;  // the master
};

// The sound card's mixer when ZENMO_SOUND leads to a card, else a volume that
// only this process knows.
SystemVolume OpenSystemVolume();

// Multiplies the amplitude of each channel. A factor below 1 goes no lower than 5 % of
// the steps and leaves alone what lies there already; nothing goes above full. A muted
// master stays as it is.
void ScaleVolume(const SystemVolume& volume, double factor);

// The same for the machine's own. Any thread.
void ScaleSystemVolume(double factor);

}  // namespace dsp
