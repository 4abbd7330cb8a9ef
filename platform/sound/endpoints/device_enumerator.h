// The enumerator of endpoints: the way to their names, to audio clients, to the
// session's volume and to news of devices. Any thread may call its objects.
#pragma once

#include <string>

#include "platform/win32/com.h"

enum EDataFlow { eRender };
enum ERole { eConsole };
inline constexpr DWORD DEVICE_STATE_ACTIVE = 1;
inline constexpr DWORD DEVICE_STATE_NOTPRESENT = 4;

struct IMMDevice : IUnknown {
  static constexpr IID kIid = GUID::Parse("D666063F-1587-4E43-81F1-B948E807363F");

  // A new IAudioClient (audio_client.h) or IAudioSessionManager (audio_session.h).
  // AUDCLNT_E_DEVICE_INVALIDATED for a client of an endpoint that is gone.
  virtual HRESULT Activate(REFIID iid, void** out) = 0;
  // Also while it is gone.
  virtual HRESULT GetFriendlyName(std::wstring* out) = 0;

 protected:
  ~IMMDevice() = default;
};

struct IMMDeviceCollection : IUnknown {
  static constexpr IID kIid = GUID::Parse("0BD7A1BE-7A1A-44DB-8397-CC5392387B5E");

  virtual HRESULT GetCount(ULONG* out) = 0;
  // E_INVALIDARG beyond the count.
  virtual HRESULT Item(ULONG index, IMMDevice** out) = 0;

 protected:
  ~IMMDeviceCollection() = default;
};

struct IMMNotificationClient : IUnknown {
  static constexpr IID kIid = GUID::Parse("7991EEC9-7E89-4D85-8390-6C703CEC60C0");

  // On a thread of the enumerator, within two seconds of the change. `state` is one of the
  // two above. The client may call GetDevice here.
  virtual HRESULT OnDeviceStateChanged(const wchar_t* id, DWORD state) = 0;

 protected:
  ~IMMNotificationClient() = default;
};

struct IMMDeviceEnumerator : IUnknown {
  static constexpr IID kIid = GUID::Parse("A95664D2-9614-4F35-A746-DE8DB63617E6");

  // Those of sound::GetEndpoints: all that have been active in this process, each at the
  // index that it had.
  virtual HRESULT EnumAudioEndpoints(EDataFlow flow, DWORD states, IMMDeviceCollection** out) = 0;
  // The default PCM device. It is shared: it has the session's volume, and no client.
  virtual HRESULT GetDefaultAudioEndpoint(EDataFlow flow, ERole role, IMMDevice** out) = 0;
  // The device of a notification, for its name: the one that it has in an AudioDeviceModule.
  virtual HRESULT GetDevice(const wchar_t* id, IMMDevice** out) = 0;
  // The client hears when that module's outputs and microphones come and go. It isn't
  // referenced; once it has been unregistered, no call is under way.
  virtual HRESULT RegisterEndpointNotificationCallback(IMMNotificationClient* client) = 0;
  virtual HRESULT UnregisterEndpointNotificationCallback(IMMNotificationClient* client) = 0;

 protected:
  ~IMMDeviceEnumerator() = default;
};

inline constexpr CLSID CLSID_MMDeviceEnumerator =
    GUID::Parse("BCDE0395-E52F-467C-8E3D-C4579291692E");

// Whoever includes this header can create the class.
HRESULT CreateDeviceEnumerator(IUnknown* outer, REFIID iid, void** out);
inline const RegisteredClass kDeviceEnumeratorClass(CLSID_MMDeviceEnumerator,
                                                    &CreateDeviceEnumerator);
