#include "platform/sound/alsa/alsa_output.h"

#include <algorithm>

namespace sound {
namespace {

// Short enough that volume and pause act at once, long enough for a busy
// machine.
constexpr int kLatencyMs = 50;
// Whoever closes a stalled device waits that long.
constexpr int kWaitMs = 25;

class AlsaOutput : public PcmOutput {
 public:
  AlsaOutput(AlsaPcm pcm, const AlsaSetup& setup)
      : pcm_(std::move(pcm)),
        sample_rate_(setup.rate),
        silence_(snd_pcm_frames_to_bytes(pcm_.get(), kSilentFrames), setup.silence) {}

  HRESULT WaitForRoom(int* frames) override {
    const QuietAlsa quiet;
    *frames = 0;
    const int ready = NeedsMoreToStart() ? 1 : snd_pcm_wait(pcm_.get(), kWaitMs);
    if (ready == 0) return S_OK;
    const snd_pcm_sframes_t room = ready < 0 ? ready : snd_pcm_avail_update(pcm_.get());
    if (room < 0) return Recover(static_cast<int>(room));
    *frames = static_cast<int>(room);
    return S_OK;
  }

  HRESULT Play(const void* data, int frames) override {
    const QuietAlsa quiet;
    while (frames > 0) {
      const snd_pcm_sframes_t written = snd_pcm_writei(pcm_.get(), data, frames);
      if (written < 0) {
        const HRESULT result = Recover(static_cast<int>(written));
        if (FAILED(result)) return result;
        continue;
      }
      data = static_cast<const char*>(data) + snd_pcm_frames_to_bytes(pcm_.get(), written);
      frames -= static_cast<int>(written);
    }
    return S_OK;
  }

  HRESULT PlayGap(int frames, Gap) override {
    HRESULT result = S_OK;
    for (; frames > 0 && SUCCEEDED(result); frames -= kSilentFrames) {
      result = Play(silence_.data(), std::min(frames, kSilentFrames));
    }
    return result;
  }

  base::TimeDelta latency() const override {
    const QuietAlsa quiet;
    snd_pcm_sframes_t frames = 0;
    if (snd_pcm_delay(pcm_.get(), &frames) < 0)
      return base::TimeDelta::FromMilliseconds(kLatencyMs);
    return base::TimeDelta::FromMicroseconds(std::max(frames, 0L) * 1'000'000 / sample_rate_);
  }

 private:
  static constexpr int kSilentFrames = 1024;

  // A card starts once its buffer is full, also after an underrun. Until then no period ends,
  // so a wait for less than a period of room would last for ever.
  bool NeedsMoreToStart() const {
    return snd_pcm_state(pcm_.get()) == SND_PCM_STATE_PREPARED &&
           snd_pcm_avail_update(pcm_.get()) > 0;
  }

  // An underrun or a sleeping machine is over with it; a device that is gone is
  // not.
  HRESULT Recover(int error) {
    return snd_pcm_recover(pcm_.get(), error, /*silent=*/1) < 0 ? kDeviceLost : S_OK;
  }

  const AlsaPcm pcm_;
  const int sample_rate_;
  const std::vector<BYTE> silence_;
};

}  // namespace

void AlsaPcmCloser::operator()(snd_pcm_t* pcm) const {
  const QuietAlsa quiet;
  snd_pcm_close(pcm);
}

AlsaPcm OpenAlsaPcm(const std::string& id, int mode, HRESULT* result) {
  const QuietAlsa quiet;
  snd_pcm_t* pcm = nullptr;
  // Without the flag it would wait until nobody else plays on the device.
  const int error =
      snd_pcm_open(&pcm, id.c_str(), SND_PCM_STREAM_PLAYBACK, mode | SND_PCM_NONBLOCK);
  *result = error >= 0 ? S_OK : error == -EBUSY ? kDeviceBusy : kDeviceLost;
  if (error < 0) return nullptr;
  snd_pcm_nonblock(pcm, 0);
  return AlsaPcm(pcm);
}

snd_pcm_format_t AlsaFormat(const PcmFormat& format) {
  if (format.is_float) return SND_PCM_FORMAT_FLOAT_LE;
  switch (format.bits) {
    case 8: return SND_PCM_FORMAT_U8;
    case 16: return SND_PCM_FORMAT_S16_LE;
    case 24: return SND_PCM_FORMAT_S24_3LE;
    default: return SND_PCM_FORMAT_S32_LE;
  }
}

std::unique_ptr<PcmOutput> NewAlsaOutput(AlsaPcm pcm, const AlsaSetup& setup, bool resample,
                                         HRESULT* result) {
  const QuietAlsa quiet;
  const int error = snd_pcm_set_params(pcm.get(), setup.format, SND_PCM_ACCESS_RW_INTERLEAVED,
                                       setup.channels, setup.rate, resample, kLatencyMs * 1000);
  *result = error < 0 ? kDeviceLost : S_OK;
  if (error < 0) return nullptr;
  return std::make_unique<AlsaOutput>(std::move(pcm), setup);
}

}  // namespace sound
