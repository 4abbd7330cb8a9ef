/*
 * Sets this process's volume in the system to full by way of the default output device, and gives
 * up without a word when a step on the way fails.
 */
#include "playcore/engine/devices/output_volume.h"

#include <algorithm>

#include "platform/base/native_library.h"
#include "platform/base/strings.h"
#include "platform/sound/endpoints/audio_session.h"
#include "platform/sound/endpoints/device_enumerator.h"
#include "playcore/engine/devices/setup_lock.h"

namespace playcore {

bool IsSonilatchLoaded() {
  static const bool loaded =
      std::ranges::any_of(base::LoadedModules(), [](const base::FilePath& module) {
        // The value may hold a whole path, so only its end is compared, without regard to case.
        return base::ToUpperASCII(module.value()).ends_with(L"SONILATCH.SO");
      });
  return loaded;
}

void ResetOutputVolume() {
  if (IsSonilatchLoaded()) return;
  scoped_refptr<IMMDeviceEnumerator> enumerator;
  scoped_refptr<IMMDevice> device;
  scoped_refptr<IAudioSessionManager> session;
  scoped_refptr<ISimpleAudioVolume> volume;
  // Each call needs the pointer that the one before it filled in; the chain stops at the first
  // failure.
  if (FAILED(CoCreateInstance(CLSID_MMDeviceEnumerator, nullptr, IMMDeviceEnumerator::kIid,
                              enumerator.ReceiveVoid())) ||
      FAILED(enumerator->GetDefaultAudioEndpoint(eRender, eConsole, device.Receive())) ||
      FAILED(device->Activate(IAudioSessionManager::kIid, session.ReceiveVoid())) ||
      FAILED(session->GetSimpleAudioVolume(volume.Receive()))) {
    return;
  }
  base::AutoLock hold(GetSetupLock());
  waveOutSetVolume(0xFFFFFFFF);
  volume->SetMute(FALSE);
  volume->SetMasterVolume(1);
}

}  // namespace playcore
