#include "platform/sound/alsa/alsa_output.h"

#include <algorithm>

#include "platform/sound/alsa/alsa_recovery.h"
#include "platform/sound/alsa/speaker_mix.h"

namespace sound {
namespace {

// Short enough that volume and pause act at once, long enough for a busy
// machine.
constexpr int kLatencyMs = 50;
// Whoever closes a stalled device waits that long.
constexpr int kWaitMs = 25;

// What a shared device is asked for. Not all know the speakers of other counts than these.
int SharedChannels(int channels) {
  return channels <= 2 || channels > 8 ? channels : channels <= 6 ? 6 : 8;
}

class AlsaOutput : public PcmOutput {
 public:
  AlsaOutput(AlsaPcm pcm, SpeakerMix mix, const AlsaSetup& setup)
      : pcm_(std::move(pcm)),
        mix_(std::move(mix)),
        sample_rate_(setup.rate),
        silence_(snd_pcm_frames_to_bytes(pcm_.get(), kSilentFrames), setup.silence) {}

  HRESULT WaitForRoom(int* frames) override {
    const QuietAlsa quiet;
    *frames = 0;
    const int ready = NeedsMoreToStart() ? 1 : snd_pcm_wait(pcm_.get(), kWaitMs);
    if (ready == 0) return S_OK;
    const snd_pcm_sframes_t room = ready < 0 ? ready : snd_pcm_avail_update(pcm_.get());
    if (room < 0) return Recover(room);
    *frames = static_cast<int>(room);
    return S_OK;
  }

  HRESULT Play(const void* data, int frames) override {
    return Write(mix_.Apply(data, frames), frames);
  }
  HRESULT PlayGap(int frames, Gap) override {
    HRESULT result = S_OK;
    for (; frames > 0 && SUCCEEDED(result); frames -= kSilentFrames) {
      result = Write(silence_.data(), std::min(frames, kSilentFrames));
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

  // In the device's own order.
  HRESULT Write(const void* data, int frames) {
    const QuietAlsa quiet;
    while (frames > 0) {
      const snd_pcm_sframes_t written = snd_pcm_writei(pcm_.get(), data, frames);
      if (written < 0) {
        const HRESULT result = Recover(written);
        if (FAILED(result)) return result;
        continue;
      }
      recovery_.OnProgress();
      data = static_cast<const char*>(data) + snd_pcm_frames_to_bytes(pcm_.get(), written);
      frames -= static_cast<int>(written);
    }
    return S_OK;
  }

  // A card starts once its buffer is full, also after an underrun. Until then no period ends,
  // so a wait for less than a period of room would last for ever.
  bool NeedsMoreToStart() const {
    return snd_pcm_state(pcm_.get()) == SND_PCM_STATE_PREPARED &&
           snd_pcm_avail_update(pcm_.get()) > 0;
  }

  HRESULT Recover(snd_pcm_sframes_t error) {
    return recovery_.Recover(pcm_.get(), static_cast<int>(error)) ? S_OK : kDeviceLost;
  }

  const AlsaPcm pcm_;
  SpeakerMix mix_;
  AlsaRecovery recovery_;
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

std::unique_ptr<PcmOutput> NewAlsaOutput(AlsaPcm pcm, const AlsaSetup& setup, bool is_shared,
                                         HRESULT* result) {
  const QuietAlsa quiet;
  std::vector<unsigned> speakers;
  const auto set_up = [&](int channels) {
    *result = snd_pcm_set_params(pcm.get(), setup.format, SND_PCM_ACCESS_RW_INTERLEAVED, channels,
                                 setup.rate, is_shared, kLatencyMs * 1000) < 0
                  ? kDeviceLost
                  : S_OK;
    if (SUCCEEDED(*result)) speakers = SpeakersOf(pcm.get(), channels);
  };
  set_up(is_shared ? SharedChannels(setup.channels) : setup.channels);
  // ALSA drops the channels that a card has no speakers for.
  const auto dropped = std::ranges::count(speakers, SND_CHMAP_NA);
  if (dropped > 0) set_up(static_cast<int>(speakers.size() - dropped));
  if (FAILED(*result)) return nullptr;

  SpeakerMix mix(speakers, setup.channels, setup.speakers, setup.format);
  if (!is_shared && !mix.is_exact()) mix = SpeakerMix(speakers, setup.channels, 0, setup.format);
  return std::make_unique<AlsaOutput>(std::move(pcm), std::move(mix), setup);
}

}  // namespace sound
