#include "platform/sound/capture/alsa_microphone.h"

#include <cerrno>
#include <mutex>

#include "platform/sound/alsa/alsa_device.h"
#include "platform/sound/alsa/alsa_output.h"
#include "platform/sound/alsa/alsa_recovery.h"

namespace sound {
namespace {

constexpr int kSampleRate = 48000;
// The period is the latency; the rest of the buffer only serves a reader that is late.
constexpr snd_pcm_uframes_t kPeriodFrames = kSampleRate / 100;
constexpr snd_pcm_uframes_t kBufferFrames = kSampleRate / 2;
// Whoever closes a stalled device waits that long.
constexpr int kWaitMs = 25;

// Looking whether a device is there must not make it busy for the thread that opens it.
std::mutex opening;

// Like ALSA's own functions, these two answer a negative errno value for a failure.
int OpenCapture(const std::string& id, AlsaPcm* pcm) {
  snd_pcm_t* opened = nullptr;
  const int result =
      snd_pcm_open(&opened, ConvertingAlsaId(id).c_str(), SND_PCM_STREAM_CAPTURE, SND_PCM_NONBLOCK);
  if (result >= 0) pcm->reset(opened);
  return result;
}

int Configure(snd_pcm_t* pcm) {
  snd_pcm_hw_params_t* params;
  snd_pcm_hw_params_alloca(&params);
  if (snd_pcm_hw_params_any(pcm, params) < 0 ||
      snd_pcm_hw_params_set_access(pcm, params, SND_PCM_ACCESS_RW_INTERLEAVED) < 0 ||
      snd_pcm_hw_params_set_format(pcm, params, SND_PCM_FORMAT_S16_LE) < 0 ||
      snd_pcm_hw_params_set_channels(pcm, params, PcmInput::kChannels) < 0 ||
      snd_pcm_hw_params_set_rate(pcm, params, kSampleRate, 0) < 0) {
    return -EINVAL;
  }
  snd_pcm_uframes_t period = kPeriodFrames, buffer = kBufferFrames;
  snd_pcm_hw_params_set_period_size_near(pcm, params, &period, nullptr);
  snd_pcm_hw_params_set_buffer_size_near(pcm, params, &buffer);
  return snd_pcm_hw_params(pcm, params);
}

class AlsaInput : public PcmInput {
 public:
  explicit AlsaInput(AlsaPcm pcm) : pcm_(std::move(pcm)) {}

  int sample_rate() const override { return kSampleRate; }

  int Read(int16_t* samples, int frames) override {
    const QuietAlsa quiet;
    // Reading starts the device, also after a recovery.
    snd_pcm_sframes_t result = snd_pcm_readi(pcm_.get(), samples, frames);
    if (result > 0) {
      recovery_.OnProgress();
      return static_cast<int>(result);
    }
    if (result == 0 || result == -EAGAIN) result = snd_pcm_wait(pcm_.get(), kWaitMs);
    if (result >= 0) return 0;
    return recovery_.Recover(pcm_.get(), static_cast<int>(result)) ? 0 : -1;
  }

 private:
  const AlsaPcm pcm_;
  AlsaRecovery recovery_;
};

class AlsaMicrophone : public Microphone {
 public:
  AlsaMicrophone(const std::string& id, const std::wstring& detail) : Microphone(detail), id_(id) {}

  bool IsPresent() const override {
    const QuietAlsa quiet;
    std::lock_guard hold(opening);
    AlsaPcm pcm;
    const int result = OpenCapture(id_, &pcm);
    return result >= 0 || result == -EBUSY;
  }

  std::unique_ptr<PcmInput> Open(int* error) override {
    const QuietAlsa quiet;
    std::lock_guard hold(opening);
    AlsaPcm pcm;
    int result = OpenCapture(id_, &pcm);
    if (result >= 0) result = Configure(pcm.get());
    if (result >= 0) return std::make_unique<AlsaInput>(std::move(pcm));
    *error = -result;
    return nullptr;
  }

 private:
  const std::string id_;
};

}  // namespace

std::shared_ptr<Microphone> NewAlsaMicrophone(const std::string& id, const std::wstring& detail) {
  return std::make_shared<AlsaMicrophone>(id, detail);
}

std::vector<std::shared_ptr<Microphone>> AlsaCardMicrophones() {
  std::vector<std::shared_ptr<Microphone>> microphones;
  for (const SharedAlsaDevice& card : ListSharedAlsaDevices("Input")) {
    microphones.push_back(NewAlsaMicrophone(card.id, card.name));
  }
  return microphones;
}

}  // namespace sound
