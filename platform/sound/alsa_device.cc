/*
 * Opens ALSA's playback devices and feeds them interleaved frames. AlsaDevice opens and configures
 * a device and hands it to an AlsaOutput, which owns it from then on. The player waits for room
 * and then plays; an error in either goes through Recover, which brings the stream back or reports
 * the device lost. AlsaOrSilentDevice puts silence in place of the default device until that
 * device has once been found. The methods that call ALSA directly hold a QuietAlsa meanwhile, so
 * that its reports are dropped.
 */
#include "platform/sound/alsa_device.h"

#include <algorithm>
#include <atomic>

#include "platform/base/encodings.h"
#include "platform/base/logging.h"
#include "platform/sound/quiet_alsa.h"
#include "platform/sound/silent_device.h"

namespace sound {
namespace {

// Short enough that volume and pause act at once, long enough for a busy
// machine.
constexpr int kLatencyMs = 50;

// 24-bit samples are packed in three bytes, and 8-bit ones are unsigned. Other sizes count as 32
// bits.
snd_pcm_format_t AlsaFormat(const PcmFormat& format) {
  if (format.is_float) return SND_PCM_FORMAT_FLOAT_LE;
  switch (format.bits) {
    case 8: return SND_PCM_FORMAT_U8;
    case 16: return SND_PCM_FORMAT_S16_LE;
    case 24: return SND_PCM_FORMAT_S24_3LE;
    default: return SND_PCM_FORMAT_S32_LE;
  }
}

class AlsaOutput : public PcmOutput {
 public:
  // Takes over `pcm`, even before it is configured. The block of silence is made once for PlayGap;
  // its bytes are 0x80 for 8-bit sound, whose middle that is, and 0 otherwise.
  AlsaOutput(snd_pcm_t* pcm, const PcmFormat& format)
      : pcm_(pcm),
        sample_rate_(format.sample_rate),
        silence_(format.frame_bytes() * kSilentFrames, format.bits == 8 ? 0x80 : 0) {}
  ~AlsaOutput() override {
    const QuietAlsa quiet;
    snd_pcm_close(pcm_);
  }

  HRESULT WaitForRoom(int* frames) override {
    const QuietAlsa quiet;
    *frames = 0;
    // After 100 ms without room the caller gets S_OK and 0 frames, so it has to ask again.
    const int ready = snd_pcm_wait(pcm_, 100);
    if (ready == 0) return S_OK;
    const snd_pcm_sframes_t room = ready < 0 ? ready : snd_pcm_avail_update(pcm_);
    // A stream that was brought back also reports 0 frames, and the next call finds the room.
    if (room < 0) return Recover(static_cast<int>(room));
    *frames = static_cast<int>(room);
    return S_OK;
  }

  // Returns when all frames are written, waiting where there are more than fit, or when the device
  // is lost.
  HRESULT Play(const void* data, int frames) override {
    const QuietAlsa quiet;
    while (frames > 0) {
      const snd_pcm_sframes_t written = snd_pcm_writei(pcm_, data, frames);
      if (written < 0) {
        const HRESULT result = Recover(static_cast<int>(written));
        if (FAILED(result)) return result;
        // Nothing of this piece was taken, so the same frames are written again.
        continue;
      }
      // ALSA may take fewer frames than offered. In 16-bit stereo, 480 written frames move `data`
      // by 1920 bytes.
      data = static_cast<const char*>(data) + snd_pcm_frames_to_bytes(pcm_, written);
      frames -= static_cast<int>(written);
    }
    return S_OK;
  }

  HRESULT PlayGap(int frames, Gap) override {
    HRESULT result = S_OK;
    // 2000 frames go out as 1024 and 976. `frames` then falls below zero, which ends the loop.
    for (; frames > 0 && SUCCEEDED(result); frames -= kSilentFrames) {
      result = Play(silence_.data(), std::min(frames, kSilentFrames));
    }
    return result;
  }

  base::TimeDelta latency() const override {
    const QuietAlsa quiet;
    snd_pcm_sframes_t frames = 0;
    if (snd_pcm_delay(pcm_, &frames) < 0) return base::TimeDelta::FromMilliseconds(kLatencyMs);
    // The delay can be negative after an underrun, and counts as none then. 2205 frames at 44100
    // Hz give 50,000 microseconds.
    return base::TimeDelta::FromMicroseconds(std::max(frames, 0L) * 1'000'000 / sample_rate_);
  }

 private:
  static constexpr int kSilentFrames = 1024;

  // An underrun or a sleeping machine is over with it; a device that is gone is
  // not.
  HRESULT Recover(int error) {
    // ALSA restores a stream after an underrun, a suspend or an interrupted call, and returns any
    // other error as it came.
    return snd_pcm_recover(pcm_, error, /*silent=*/1) < 0 ? kDeviceLost : S_OK;
  }

  snd_pcm_t* const pcm_;
  const int sample_rate_;
  const std::vector<BYTE> silence_;
};

class AlsaDevice : public PcmDevice {
 public:
  AlsaDevice(const std::string& id, const std::wstring& name) : id_(id), name_(name) {}

  std::wstring name() const override { return name_; }

  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override {
    const QuietAlsa quiet;
    snd_pcm_t* pcm = nullptr;
    // Without the flag it would wait until nobody else plays on the device.
    const int error = snd_pcm_open(&pcm, id_.c_str(), SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK);
    *result = error == -EBUSY ? kDeviceBusy : kDeviceLost;
    if (error < 0) return nullptr;
    // From here the output closes `pcm`, also when the parameters are refused below. `result` says
    // kDeviceLost until then.
    auto output = std::make_unique<AlsaOutput>(pcm, format);
    // Only the opening mustn't wait. Play relies on writes that block until there is room.
    snd_pcm_nonblock(pcm, 0);
    // ALSA may resample when the device lacks the rate. The latency is given in microseconds.
    if (snd_pcm_set_params(pcm, AlsaFormat(format), SND_PCM_ACCESS_RW_INTERLEAVED, format.channels,
                           format.sample_rate, /*soft_resample=*/1, kLatencyMs * 1000) < 0) {
      return nullptr;
    }
    *result = S_OK;
    return output;
  }

 private:
  const std::string id_;
  const std::wstring name_;
};

class AlsaOrSilentDevice : public PcmDevice {
 public:
  std::wstring name() const override { return alsa_.name(); }

  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override {
    std::unique_ptr<PcmOutput> output = alsa_.Open(format, result);
    // A busy device exists as well, so its error is passed on from now on instead of being hidden
    // by silence.
    if (output || *result == kDeviceBusy) was_there_ = true;
    if (was_there_) return output;
    // The exchange lets only one caller log this, even when several open at once.
    if (!told_of_silence_.exchange(true)) {
      LOG(WARNING) << "There is no sound device: playing in silence";
    }
    return silence_.Open(format, result);
  }

 private:
  AlsaDevice alsa_{"default", L"Default"};
  SilentDevice silence_;
  std::atomic<bool> was_there_{false};
  std::atomic<bool> told_of_silence_{false};
};

}  // namespace

std::shared_ptr<PcmDevice> NewAlsaDevice(const std::string& id, const std::wstring& name) {
  return std::make_shared<AlsaDevice>(id, name);
}

std::shared_ptr<PcmDevice> NewAlsaOrSilentDevice() {
  return std::make_shared<AlsaOrSilentDevice>();
}

std::vector<std::shared_ptr<PcmDevice>> FurtherAlsaDevices() {
  const QuietAlsa quiet;
  std::vector<std::shared_ptr<PcmDevice>> devices;
  void** hints = nullptr;
  // -1 asks for the devices of all cards.
  if (snd_device_name_hint(-1, "pcm", &hints) < 0) return devices;
  auto text = [](const void* hint, const char* key) {
    char* value = snd_device_name_get_hint(hint, key);
    const std::string copy = value ? value : "";
    // ALSA allocates the text for the caller, or returns null when the hint lacks the key.
    free(value);
    return copy;
  };
  for (void** hint = hints; *hint; ++hint) {
    const std::string id = text(*hint, "NAME");
    // A device for both directions has no IOID, so only those marked as mere inputs are left out.
    if (!id.starts_with("sysdefault:") || text(*hint, "IOID") == "Input") continue;
    std::string name = text(*hint, "DESC");
    // Keeps the first line of the description. Without a line break, find returns the largest size
    // and the name stays whole.
    name.resize(std::min(name.size(), name.find('\n')));
    devices.push_back(NewAlsaDevice(id, base::UTF8ToWide(name)));
  }
  snd_device_name_free_hint(hints);
  return devices;
}

}  // namespace sound
