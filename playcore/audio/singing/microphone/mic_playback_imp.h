// The microphone engine over the platform's audio device module. See MicPlayback.
#pragma once

#include <atomic>
#include <mutex>

#include "platform/base/ref_counted.h"
#include "platform/sound/capture/audio_device_module.h"
#include "playcore/audio/singing/fade_in.h"
#include "playcore/audio/singing/microphone/frame_queue.h"
#include "playcore/audio/singing/microphone/mic_playback.h"
#include "playcore/audio/singing/microphone/ns_suppression.h"

namespace playcore {

class MicPlaybackImp final : public sound::AudioTransport, public MicPlayback {
 public:
  ~MicPlaybackImp() override { Stop(); }

  // MicPlayback
  bool Init(bool aec, bool ns, bool extra) override;
  bool IsMicrophoneFound() const override { return microphone_found_; }
  std::optional<std::wstring> GetRecordingDeviceName(int index) const override;
  std::optional<std::wstring> GetPlayoutDeviceName(int index) const override;
  bool SetRecordingDevice(int index) override;
  int GetRecordingDevice() const override { return recording_device_; }
  bool SetPlayoutDevice(int index) override;
  int GetPlayoutDevice() const override { return playout_device_; }
  bool EnableAEC(bool) override { return false; }
  bool EnableNS(bool on) override;
  bool EnableExtraProcessing(bool) override { return false; }
  bool SetPlaybackMode(int mode) override;
  void SetVolume(int percent) override { volume_ = percent; }
  bool Start() override;
  void Stop() override;
  bool EnsureCapturing() override;
  void SetRecordCallback(IRecordCallback* callback) override;
  void SetVolumeCallback(IVolumeCallback* callback) override;
  void SetEffectProcessor(IExternalDSPSet* effects) override;

  // sound::AudioTransport
  void RecordedDataIsAvailable(const int16_t* samples, int frames, int channels, int sample_rate,
                               int total_delay_ms) override;
  int NeedMorePlayData(int16_t* samples, int frames, int channels, int sample_rate) override;

 private:
  void ChooseMicrophoneDevice();
  // On the capture thread.
  void ApplyVolume(webrtc::AudioFrame* frame);
  void TellCallbacks(const webrtc::AudioFrame& frame);
  // On the render thread. Both answer how many frames `samples` holds then, `room` at most.
  int Render(const webrtc::AudioFrame& frame, int16_t* samples, int room, int sample_rate);
  int ApplyEffects(int16_t* samples, int frames, int room, int channels, int sample_rate);

  std::unique_ptr<sound::AudioDeviceModule> module_;
  int recording_device_ = 0;
  int playout_device_ = 0;
  bool microphone_found_ = false;

  std::atomic<int> volume_{100};
  std::atomic<int> mode_{kHardwareMonitoring};
  std::atomic<bool> restart_fade_{false};
  FadeIn fade_;  // of the capture thread
  FrameQueue frames_;
  std::optional<StreamResampler> playout_resampler_;  // of the render thread

  // Each of the three locks is held while what it guards is at work.
  std::mutex processing_lock_;
  std::optional<NsSuppression> suppressor_;

  std::mutex callback_lock_;
  IRecordCallback* record_callback_ = nullptr;
  IVolumeCallback* volume_callback_ = nullptr;

  std::mutex effect_lock_;
  scoped_refptr<IExternalDSPSet> effects_;
};

}  // namespace playcore
