// The volume that the whole machine plays at. Two effects raise it while they
// are on, to make up for the headroom that they need.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

namespace dsp {

// The machine's controls: a master, and beneath it the two channels of the wave
// output, for machines without a master.
class SystemVolume {
 public:
  struct Channels {
    uint16_t left, right;
  };

  virtual ~SystemVolume() = default;

  virtual bool HasMaster() = 0;
  virtual bool IsMuted() = 0;
  // From 0 to 1; nothing when it can't be read.
  virtual std::optional<double> GetMaster() = 0;
  virtual void SetMaster(double volume) = 0;

  virtual std::optional<Channels> GetChannels() = 0;
  virtual void SetChannels(Channels volume) = 0;
};

// The sound card's mixer when ZENMO_SOUND leads to a card, else a volume that
// only this process knows. Never null.
std::unique_ptr<SystemVolume> OpenSystemVolume();

// Multiplies the volume. A factor below 1 goes no lower than 5 % and leaves alone
// what lies there already; nothing goes above full. A muted master stays as it is.
void ScaleVolume(SystemVolume& volume, double factor);

// The same for the machine's own. Any thread.
void ScaleSystemVolume(double factor);

}  // namespace dsp
