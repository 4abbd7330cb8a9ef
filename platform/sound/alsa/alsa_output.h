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
};

// The output counts ALSA's frames. Null and kDeviceLost when the device refuses.
std::unique_ptr<PcmOutput> NewAlsaOutput(AlsaPcm pcm, const AlsaSetup& setup, bool resample,
                                         HRESULT* result);

}  // namespace sound
