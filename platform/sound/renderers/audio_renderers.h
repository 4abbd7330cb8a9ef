// The system's audio renderers, by class id and as a list for the user to
// choose from.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/graph/renderer_interfaces.h"
#include "platform/win32/com.h"

// Plays on the default device. It answers IBasicAudio, IPersist and
// IAMDirectSound.
inline constexpr CLSID CLSID_DSoundRender = GUID::Parse("79376820-07D0-11CF-A24D-0020AFD79767");
// The same without IAMDirectSound.
inline constexpr CLSID CLSID_AudioRender = GUID::Parse("E30629D1-27E5-11CE-875D-00608CB78066");

struct AudioRendererDevice {
  std::wstring name;
  std::function<HRESULT(REFIID iid, void** out)> create;
};

// "Default DirectSound Device", then one for each further PCM device. All make
// renderers of the class CLSID_DSoundRender.
std::vector<AudioRendererDevice> GetAudioRendererDevices();

// Whoever includes this header can create the two classes.
HRESULT CreateDSoundRender(IUnknown* outer, REFIID iid, void** out);
HRESULT CreateWaveOutRender(IUnknown* outer, REFIID iid, void** out);
inline const RegisteredClass kDSoundRenderClass(CLSID_DSoundRender, &CreateDSoundRender);
inline const RegisteredClass kWaveOutRenderClass(CLSID_AudioRender, &CreateWaveOutRender);
