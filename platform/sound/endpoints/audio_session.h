// The interfaces to the volume of this process (platform/shared/include/session_volume.h).
#pragma once

#include "platform/base/ref_counted.h"
#include "platform/win32/unknown.h"

struct ISimpleAudioVolume : IUnknown {
  static constexpr IID kIid = GUID::Parse("87CE5498-68D6-44E5-9215-6DA47EF883D8");

  // E_INVALIDARG outside 0 to 1.
  virtual HRESULT SetMasterVolume(float level) = 0;
  virtual HRESULT SetMute(BOOL mute) = 0;

 protected:
  ~ISimpleAudioVolume() = default;
};

struct IAudioSessionManager : IUnknown {
  static constexpr IID kIid = GUID::Parse("BFA971F1-4D5E-40BB-935E-967039BFBEE4");

  virtual HRESULT GetSimpleAudioVolume(ISimpleAudioVolume** out) = 0;

 protected:
  ~IAudioSessionManager() = default;
};

// The same level by its older way: 16 bits for each of two channels. The louder one counts.
void waveOutSetVolume(DWORD volume);

namespace sound {

scoped_refptr<IAudioSessionManager> NewSessionManager();

}  // namespace sound
