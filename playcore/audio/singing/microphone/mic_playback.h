// The microphone engine: captures the singer, suppresses noise, sets the volume, hands the
// voice to a recorder, and plays it back through the host's effects.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "dsp/include/external_dsp_set.h"
#include "playcore/audio/singing/record_callback.h"

namespace playcore {

class IVolumeCallback {
 public:
  // On the capture thread: 0 to 100, for each block.
  virtual void OnVolumeLevel(int level) = 0;

 protected:
  ~IVolumeCallback() = default;
};

// How the singer hears the voice.
enum PlaybackMode { kNoMonitoring = -1, kHardwareMonitoring = 0, kSoftwareMonitoring = 1 };

// One thread calls it; after Init any thread may ask for the names of devices. Without a
// successful Init everything about devices fails.
class MicPlayback {
 public:
  static std::unique_ptr<MicPlayback> Create();
  // Stops.
  virtual ~MicPlayback() = default;

  // Chooses the first input whose name looks like a microphone's, else the first one, and
  // the default output.
  virtual bool Init(bool aec, bool ns, bool extra) = 0;
  virtual bool IsMicrophoneFound() const = 0;

  // Nothing beyond the last device.
  virtual std::optional<std::wstring> GetRecordingDeviceName(int index) const = 0;
  virtual std::optional<std::wstring> GetPlayoutDeviceName(int index) const = 0;
  // For the next Start. The getters answer the index that was given last.
  virtual bool SetRecordingDevice(int index) = 0;
  virtual int GetRecordingDevice() const = 0;
  virtual bool SetPlayoutDevice(int index) = 0;
  virtual int GetPlayoutDevice() const = 0;

  // Of these three only noise suppression exists: the others answer false.
  virtual bool EnableAEC(bool on) = 0;
  virtual bool EnableNS(bool on) = 0;
  virtual bool EnableExtraProcessing(bool on) = 0;
  // A PlaybackMode. Answers whether the card's mixer was reached.
  virtual bool SetPlaybackMode(int mode) = 0;
  virtual void SetVolume(int percent) = 0;

  // The voice fades in. False leaves the reason in errno; when only the output has failed,
  // the capture runs.
  virtual bool Start() = 0;
  virtual void Stop() = 0;
  // Starts anew unless the capture runs.
  virtual bool EnsureCapturing() = 0;

  // Null for none. These wait for a call of the old one that is under way.
  virtual void SetRecordCallback(IRecordCallback* callback) = 0;
  virtual void SetVolumeCallback(IVolumeCallback* callback) = 0;
  virtual void SetEffectProcessor(IExternalDSPSet* effects) = 0;
};

}  // namespace playcore
