// An exclusive stream on an endpoint: one buffer, which its owner refills when an event
// tells it to, or by a timer of its own.
#pragma once

#include "platform/base/ref_counted.h"
#include "platform/base/waitable_event.h"
#include "platform/graph/format_blocks.h"
#include "platform/graph/media_time.h"
#include "platform/win32/unknown.h"

inline constexpr HRESULT AUDCLNT_E_NOT_INITIALIZED = ResultCode(0x88890001);
inline constexpr HRESULT AUDCLNT_E_ALREADY_INITIALIZED = ResultCode(0x88890002);
inline constexpr HRESULT AUDCLNT_E_DEVICE_INVALIDATED = ResultCode(0x88890004);
inline constexpr HRESULT AUDCLNT_E_BUFFER_TOO_LARGE = ResultCode(0x88890006);
inline constexpr HRESULT AUDCLNT_E_UNSUPPORTED_FORMAT = ResultCode(0x88890008);
inline constexpr HRESULT AUDCLNT_E_DEVICE_IN_USE = ResultCode(0x8889000A);
inline constexpr HRESULT AUDCLNT_E_EVENTHANDLE_NOT_SET = ResultCode(0x88890014);
inline constexpr HRESULT AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED = ResultCode(0x88890019);

enum AUDCLNT_SHAREMODE { AUDCLNT_SHAREMODE_EXCLUSIVE = 1 };

inline constexpr DWORD AUDCLNT_STREAMFLAGS_EVENTCALLBACK = 0x00040000;
inline constexpr DWORD AUDCLNT_STREAMFLAGS_NOPERSIST = 0x00080000;  // nothing ever persists

inline constexpr DWORD AUDCLNT_BUFFERFLAGS_SILENT = 2;

// Neither call allocates or waits for the device.
struct IAudioRenderClient : IUnknown {
  static constexpr IID kIid = GUID::Parse("F294ACFC-3146-4483-A7BF-ADDCA7C260E2");

  // Room for what the padding leaves. A stopped client always has room for a whole buffer
  // of silence.
  virtual HRESULT GetBuffer(ULONG frames, BYTE** out) = 0;
  // Silence is left out while the client still holds sound: there is no gap to fill then.
  virtual HRESULT ReleaseBuffer(ULONG frames, DWORD flags) = 0;

 protected:
  ~IAudioRenderClient() = default;
};

// One thread at a time uses it. The endpoint is taken from Initialize until the last release
// has returned. When the device goes the event is signalled, and the calls on the stream
// answer AUDCLNT_E_DEVICE_INVALIDATED from then on.
struct IAudioClient : IUnknown {
  static constexpr IID kIid = GUID::Parse("1CB9AD4C-DBFA-4C32-B178-C2F568A703B2");

  // S_OK or AUDCLNT_E_UNSUPPORTED_FORMAT: nothing is converted.
  virtual HRESULT IsFormatSupported(AUDCLNT_SHAREMODE mode, const WAVEFORMATEX* format) = 0;
  // Either may be null.
  virtual HRESULT GetDevicePeriod(REFERENCE_TIME* usual, REFERENCE_TIME* shortest) = 0;
  // The buffer lasts one period. After AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED the client is
  // spent: it only tells the next size that would do.
  virtual HRESULT Initialize(AUDCLNT_SHAREMODE mode, DWORD flags, REFERENCE_TIME duration,
                             REFERENCE_TIME period, const WAVEFORMATEX* format) = 0;
  // Signalled while the client runs and its buffer is empty; a signal may be out of date.
  // The event must outlive the client.
  virtual HRESULT SetEventHandle(base::WaitableEvent* event) = 0;
  virtual HRESULT GetBufferSize(ULONG* frames) = 0;
  // For IAudioRenderClient.
  virtual HRESULT GetService(REFIID iid, void** out) = 0;

  virtual HRESULT Start() = 0;
  // Doesn't wait. What the buffer holds is still played.
  virtual HRESULT Stop() = 0;
  // The frames that the device hasn't taken yet.
  virtual HRESULT GetCurrentPadding(ULONG* frames) = 0;
  // How long the last frame that the device took had to go until it was heard.
  virtual HRESULT GetStreamLatency(REFERENCE_TIME* out) = 0;

 protected:
  ~IAudioClient() = default;
};

namespace sound {

class Endpoint;
scoped_refptr<IAudioClient> NewAudioClient(Endpoint* endpoint);

}  // namespace sound
