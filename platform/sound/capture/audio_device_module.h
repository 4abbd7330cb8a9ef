// A microphone and an output, each with a thread that moves blocks of 10 ms.
#pragma once

#include <atomic>
#include <optional>
#include <thread>

#include "platform/sound/capture/microphone.h"
#include "platform/sound/endpoints/device_thread.h"
#include "platform/sound/pcm_device.h"

namespace sound {

// Samples are 16-bit, interleaved, and always stereo.
class AudioTransport {
 public:
  // On the capture thread: 10 ms at the microphone's rate, rounded down to whole frames.
  virtual void RecordedDataIsAvailable(const int16_t* samples, int frames, int channels,
                                       int sample_rate, int total_delay_ms) = 0;
  // On the render thread: 10 ms at 48,000 Hz. Answers how many frames it has stored;
  // silence follows them.
  virtual int NeedMorePlayData(int16_t* samples, int frames, int channels, int sample_rate) = 0;

 protected:
  ~AudioTransport() = default;
};

// The outputs of a module: the default PCM device, then the further ones.
std::vector<std::shared_ptr<PcmDevice>> PlayoutDevices();

// Any thread may ask for names; all else is for one thread at a time, and not for the
// callbacks. What answers false leaves the reason in errno.
class AudioDeviceModule {
 public:
  // `transport` outlives the module.
  explicit AudioDeviceModule(AudioTransport* transport) : transport_(transport) {}
  ~AudioDeviceModule();

  // Indices count the devices that are there now. Nothing beyond the last.
  std::optional<std::wstring> RecordingDeviceName(int index) const;
  std::optional<std::wstring> PlayoutDeviceName(int index) const;
  // For the next start. The choice stays with the device when others come and go.
  bool SetRecordingDevice(int index);
  bool SetPlayoutDevice(int index);

  // These open the device, and the Stop calls close it. No callback runs after a Stop.
  bool StartRecording();
  void StopRecording();
  bool StartPlayout();
  void StopPlayout();
  // Also false once the device has been lost.
  bool Recording() const { return recording_; }
  bool Playing() const { return playing_; }

 private:
  void Capture(PcmInput* input);
  HRESULT Feed(int room);

  AudioTransport* const transport_;
  const MicrophoneList microphones_;

  std::shared_ptr<Microphone> microphone_;
  std::atomic<bool> recording_{false};
  std::thread capture_thread_;

  std::shared_ptr<PcmDevice> playout_device_;
  std::atomic<bool> playing_{false};
  std::unique_ptr<PcmOutput> output_;
  std::vector<int16_t> playout_block_;
  int unplayed_frames_ = 0;  // at the end of that block
  std::optional<DeviceThread> render_thread_;
};

}  // namespace sound
