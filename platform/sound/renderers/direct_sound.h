// Looping sound buffers on the default device, played while they are written.
#pragma once

#include "platform/graph/format_blocks.h"
#include "platform/win32/unknown.h"

inline constexpr HRESULT DSERR_BUFFERLOST = ResultCode(0x88780096);
inline constexpr HRESULT DSERR_BADFORMAT = ResultCode(0x88780064);
inline constexpr HRESULT DSERR_NODRIVER = ResultCode(0x88780078);
inline constexpr HRESULT DSERR_INVALIDCALL = ResultCode(0x88780032);

inline constexpr DWORD DSSCL_PRIORITY = 2;

inline constexpr DWORD DSBCAPS_LOCHARDWARE = 0x00000004;
inline constexpr DWORD DSBCAPS_LOCSOFTWARE = 0x00000008;
inline constexpr DWORD DSBCAPS_CTRLPAN = 0x00000040;
inline constexpr DWORD DSBCAPS_CTRLVOLUME = 0x00000080;
inline constexpr DWORD DSBCAPS_STICKYFOCUS = 0x00004000;
inline constexpr DWORD DSBCAPS_GLOBALFOCUS = 0x00008000;
inline constexpr DWORD DSBCAPS_GETCURRENTPOSITION2 = 0x00010000;

inline constexpr DWORD DSBPLAY_LOOPING = 1;

struct DSBUFFERDESC {
  DWORD dwSize = sizeof(DSBUFFERDESC);
  DWORD dwFlags = 0;
  DWORD dwBufferBytes = 0;
  DWORD dwReserved = 0;
  // With WAVE_FORMAT_EXTENSIBLE it begins a WAVEFORMATEXTENSIBLE.
  const WAVEFORMATEX* lpwfxFormat = nullptr;
};

// A device may vanish while a buffer plays: the position, Lock and Play answer
// DSERR_BUFFERLOST then, until Restore succeeds because the device is back.
//
// Any thread may call it; a region that is locked belongs to its locker, though
// the device goes on reading it.
struct IDirectSoundBuffer : IUnknown {
  static constexpr IID kIid = GUID::Parse("279AFA85-4981-11CE-A521-0020AF0BE560");

  // In bytes: what is being played, and from where on it is safe to write. Both
  // may be null.
  virtual HRESULT GetCurrentPosition(DWORD* play, DWORD* write) = 0;
  virtual HRESULT SetCurrentPosition(DWORD position) = 0;
  // The region may wrap around; its second part is null and 0 otherwise. `flags`
  // is 0.
  virtual HRESULT Lock(DWORD offset, DWORD bytes, void** first, DWORD* first_bytes, void** second,
                       DWORD* second_bytes, DWORD flags) = 0;
  virtual HRESULT Unlock(void* first, DWORD first_bytes, void* second, DWORD second_bytes) = 0;
  // Always loops.
  virtual HRESULT Play(DWORD reserved, DWORD priority, DWORD flags) = 0;
  // The position stays.
  virtual HRESULT Stop() = 0;
  virtual HRESULT Restore() = 0;
  // As IBasicAudio has them: hundredths of a decibel. They act on what is heard
  // now.
  virtual HRESULT SetVolume(LONG volume) = 0;
  virtual HRESULT GetVolume(LONG* out) = 0;
  virtual HRESULT SetPan(LONG pan) = 0;
  virtual HRESULT GetPan(LONG* out) = 0;

 protected:
  ~IDirectSoundBuffer() = default;
};

struct IDirectSound8 : IUnknown {
  static constexpr IID kIid = GUID::Parse("C50A7E93-F395-4834-9EF6-7FA99DE50966");

  virtual HRESULT SetCooperativeLevel(HWND window, DWORD level) = 0;
  // DSERR_BADFORMAT for a format, or a way to tell it, that the device refuses;
  // DSERR_INVALIDCALL when it has no hardware buffers but they are asked for;
  // DSERR_NODRIVER while it is gone.
  virtual HRESULT CreateSoundBuffer(const DSBUFFERDESC* description, IDirectSoundBuffer** out,
                                    IUnknown* outer) = 0;

 protected:
  ~IDirectSound8() = default;
};

// `device` is null: the default device is the only one.
HRESULT DirectSoundCreate8(const GUID* device, IDirectSound8** out, IUnknown* outer);
