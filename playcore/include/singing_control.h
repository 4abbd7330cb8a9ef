// Sing-along: a microphone whose sound is mixed with the music, and recorded.
// The player object answers for it.
#pragma once

#include "platform/win32/guid.h"
#include "platform/win32/unknown.h"

struct IDeviceNameSink;
struct IMixStream;

// Between Create and Destroy. Outside them settings do nothing, and questions
// answer false but where it is said. There is no sing-along yet: Create does
// nothing.
struct ISingingControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("09780FF7-FB95-437D-9E20-A3444E893974");

  virtual void CreateSingingControl(IUnknown* host_sink) = 0;
  virtual void DestroySingingControl() = 0;
  virtual void SetInputDevice(const wchar_t* name) = 0;
  virtual void EnumInputDevices(IDeviceNameSink* sink) = 0;
  virtual void SetOutputDevice(const wchar_t* name) = 0;
  virtual void EnumOutputDevices(IDeviceNameSink* sink) = 0;
  virtual void GetInputDevice(IDeviceNameSink* sink) = 0;
  virtual void GetOutputDevice(IDeviceNameSink* sink) = 0;
  virtual void EnableRealTimeVolumeUpdate(int enable) = 0;
  virtual void StartRecoder(const wchar_t* path, int real_time) = 0;
  virtual void PauseRecording() = 0;
  virtual void ResumeRecording() = 0;
  virtual void StopRecoder() = 0;
  virtual void SetPlaybackMode(int mode) = 0;  // is kept in any case
  virtual int GetPlaybackMode() = 0;
  virtual void SetVolume(int volume) = 0;  // of the microphone
  virtual int GetVolume() = 0;             // else 100
  virtual void EnableNS(int enable) = 0;   // noise suppression
  virtual bool IsNSEnabled() = 0;
  virtual void EnableAEC(int enable) = 0;  // echo cancellation
  virtual bool IsAECEnabled() = 0;
  virtual bool GetMixStream(IMixStream** out) = 0;

 protected:
  ~ISingingControl() = default;
};
