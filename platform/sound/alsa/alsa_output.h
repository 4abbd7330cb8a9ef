// An open playback device of ALSA, shared or exclusive.
#pragma once

#include "platform/sound/alsa/quiet_alsa.h"
#include "platform/sound/pcm_device.h"

namespace sound {

struct AlsaPcmCloser {
  void operator()(snd_pcm_t* pcm) const;
};
using AlsaPcm = std::unique_ptr<snd_pcm_t, AlsaPcmCloser>;

// `mode` is that of snd_pcm_open. Null with kDeviceBusy or kDeviceLost; it doesn't wait.
AlsaPcm OpenAlsaPcm(const std::string& id, int mode, HRESULT* result);

// Not for one-bit audio.
snd_pcm_format_t AlsaFormat(const PcmFormat& format);

// A format in ALSA's terms.
struct AlsaSetup {
  snd_pcm_format_t format;
  int channels;
  int rate;
  BYTE silence;
  DWORD speakers;  // the channel mask
};

// Each channel goes to its speaker. A device that `is_shared` may convert the sound; else every
// sample stays as it is. The output counts ALSA's frames. Null and kDeviceLost when the device
// refuses.
std::unique_ptr<PcmOutput> NewAlsaOutput(AlsaPcm pcm, const AlsaSetup& setup, bool is_shared,
                                         HRESULT* result);

}  // namespace sound
