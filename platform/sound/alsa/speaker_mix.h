// Brings a song's channels to the speakers of an ALSA device.
#pragma once

#include <vector>

#include "platform/sound/alsa/quiet_alsa.h"
#include "platform/win32/types.h"

namespace sound {

// What each channel of the device is, as ALSA's SND_CHMAP positions: in ALSA's usual order where
// the device doesn't tell, and where ALSA itself mixes all for a single speaker.
std::vector<unsigned> SpeakersOf(snd_pcm_t* pcm, int channels);

// Songs come in the order of WAVE files, with the centre third, where most devices have the
// rear. A channel whose speaker the device lacks is heard from those beside it.
class SpeakerMix {
 public:
  // `mask` tells the speakers of the song's channels; with 0 they keep their order,
  // and so do one or two channels.
  SpeakerMix(const std::vector<unsigned>& device, int channels, DWORD mask,
             snd_pcm_format_t format);

  // Whether each speaker plays one channel at most, sample by sample as it is.
  bool is_exact() const;

  // `frames` itself when nothing changes, else valid until the next call.
  const void* Apply(const void* frames, int count);

 private:
  struct Part {
    int channel;  // of the song
    double gain = 1;

    friend bool operator==(const Part&, const Part&) = default;
  };
  using Speakers = std::vector<std::vector<Part>>;

  static Speakers InOrder(size_t device_channels, int channels);
  void Place(int channel, size_t speaker, const std::vector<unsigned>& device);
  void BalanceParts();
  template <class Sample>
  void Mix(const void* frames, int count);

  int channels_;
  snd_pcm_format_t format_;
  Speakers speakers_;  // of the device
  bool changes_nothing_;
  std::vector<BYTE> mixed_;
};

}  // namespace sound
