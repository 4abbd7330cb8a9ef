/*
 * Passes the volume and mute calls of two APIs on to one process-wide setting. The session object
 * holds no state of its own, so its instances all act on the same volume.
 */
#include "platform/sound/endpoints/audio_session.h"

#include <algorithm>

#include "common/unknown.h"
#include "platform/shared/include/session_volume.h"

void waveOutSetVolume(DWORD volume) {
  // 0x4000FFFF has 0x4000 and 0xFFFF for its channels, which gives the level 1.0.
  SetSessionLevel(static_cast<float>(std::max(volume & 0xFFFF, volume >> 16)) / 0xFFFF);
}

namespace sound {
namespace {

class Session : public zenmo::Implements<IAudioSessionManager, ISimpleAudioVolume> {
 public:
  HRESULT GetSimpleAudioVolume(ISimpleAudioVolume** out) override {
    return QueryInterface(ISimpleAudioVolume::kIid, reinterpret_cast<void**>(out));
  }

  HRESULT SetMasterVolume(float level) override {
    // Written as a negation so that NaN, which fails both comparisons, is refused too.
    if (!(level >= 0 && level <= 1)) return E_INVALIDARG;
    SetSessionLevel(level);
    return S_OK;
  }

  HRESULT SetMute(BOOL mute) override {
    SetSessionMuted(mute);
    return S_OK;
  }
};

}  // namespace

scoped_refptr<IAudioSessionManager> NewSessionManager() { return zenmo::Make<Session>(); }

}  // namespace sound
