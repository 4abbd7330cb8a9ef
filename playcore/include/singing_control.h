// Sing-along: a microphone whose sound is mixed with the music, and recorded.
// The player object answers for it.
#pragma once

#include "platform/win32/guid.h"
#include "platform/win32/unknown.h"

struct IDeviceNameSink;
struct IExternalDSPSet;
struct IMixStream;

// Called on the thread "Singing Control", except OnVolume. A call may use ISingingControl,
// but it must neither destroy the controller nor release the player's last reference: both
// wait for the controller's threads.
struct ISingingControlSink : IUnknown {
  enum State {
    kMicrophoneStarted = 0,
    kRecordingStarted = 1,
    kRecordingStopped = 2,  // a real-time recording's file is complete
    kMicrophoneStopped = 3,
    kDeviceGone = 4,  // when it returns, the microphone starts again; a recording doesn't
  };

  // The first call. False when no device's name looks like a microphone's.
  virtual void OnInitialized(bool microphone_found) = 0;
  // An errno value when the microphone or its output can't start; 0 for an unknown name.
  virtual void OnMicError(int code) = 0;
  // 0 to 100, for each 10 ms. It comes on the capture thread, and so may ask nothing that
  // waits: no device query and no GetMixStream.
  virtual void OnVolume(int level) = 0;
  // An errno value. A recording that had started ends: kRecordingStopped follows.
  virtual void OnRecordError(int code) = 0;
  virtual void OnStateChanged(int state) = 0;

 protected:
  ~ISingingControlSink() = default;
};

// Between Create and Destroy. Outside them settings do nothing, and questions
// answer false but where it is said. Any thread may call. Commands return at once and run in
// order; the device queries wait for the initialisation, GetMixStream for earlier commands.
struct ISingingControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("09780FF7-FB95-437D-9E20-A3444E893974");

  // Starts the microphone in playback mode 1; does nothing when there is a controller. Both
  // arguments may be null. `effects` act on what the singer hears, not on the recording.
  // Effects keep state, so this must be another object than the music's.
  virtual void CreateSingingControl(ISingingControlSink* sink,
                                    IExternalDSPSet* effects = nullptr) = 0;
  // Finishes the file of a real-time recording, without telling the sink. After it neither
  // the sink nor the effects are called or held.
  virtual void DestroySingingControl() = 0;
  // Another device ends a recording and starts the microphone anew.
  virtual void SetInputDevice(const wchar_t* name) = 0;
  virtual void EnumInputDevices(IDeviceNameSink* sink) = 0;
  virtual void SetOutputDevice(const wchar_t* name) = 0;
  virtual void EnumOutputDevices(IDeviceNameSink* sink) = 0;
  virtual void GetInputDevice(IDeviceNameSink* sink) = 0;
  virtual void GetOutputDevice(IDeviceNameSink* sink) = 0;
  virtual void EnableRealTimeVolumeUpdate(int enable) = 0;  // for OnVolume
  // In real time, voice and music (16-bit stereo only, before any effect) are mixed into the
  // M4A file `path`. Otherwise the voice is kept for GetMixStream, whose jobs write to `path`.
  // A seek, a new song, another output device of the player and a restarted sound server start
  // the recording anew: what was sung before is lost.
  virtual void StartRecoder(const wchar_t* path, int real_time) = 0;
  // To be paused together with the song. What is sung while the song stands still isn't recorded.
  virtual void PauseRecording() = 0;
  virtual void ResumeRecording() = 0;
  virtual void StopRecoder() = 0;
  // How the singer hears the voice: 1 through the output device, 0 through the card's own
  // mixer, -1 not at all. Any value is kept for GetPlaybackMode, also without a controller.
  virtual void SetPlaybackMode(int mode) = 0;
  virtual int GetPlaybackMode() = 0;
  virtual void SetVolume(int volume) = 0;  // of the microphone; above 100 is as 100
  virtual int GetVolume() = 0;             // else 100
  virtual void EnableNS(int enable) = 0;   // noise suppression
  virtual bool IsNSEnabled() = 0;
  virtual void EnableAEC(int enable) = 0;  // echo cancellation: a switch without effect
  virtual bool IsAECEnabled() = 0;
  // Of the last recording, if that wasn't in real time; until the next one starts.
  virtual bool GetMixStream(IMixStream** out) = 0;

 protected:
  ~ISingingControl() = default;
};
