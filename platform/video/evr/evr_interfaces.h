// How the Enhanced Video Renderer, its mixer and a presenter speak to each other.
//
//   decoder -> EVR -> mixer (one picture) -> presenter's sample -> window
//
// The presenter pulls pictures from the mixer and shows them at their time. Nothing that
// it is handed keeps the filter alive.
#pragma once

#include "platform/video/media_foundation/media_foundation.h"
#include "platform/video/renderers/vmr_interfaces.h"

// The filter passes the first on to its presenter, and the second to its mixer.
inline constexpr GUID MR_VIDEO_RENDER_SERVICE = GUID::Parse("1092A86C-AB1A-459A-A336-831FBC4D11FF");
inline constexpr GUID MR_VIDEO_MIXER_SERVICE = GUID::Parse("073CD2FC-6CF4-40B7-8859-E89552C841F8");
inline constexpr GUID MR_VIDEO_ACCELERATION_SERVICE =
    GUID::Parse("EFEF5175-5C7D-4CE2-BBBD-34FF8BCA6554");

// From a presenter with a new device: the types are negotiated anew before the next picture.
inline constexpr LONG EC_DISPLAY_CHANGED = 22;

// Which Direct3D a mixer or a presenter uses.
struct IMFVideoDeviceID : IUnknown {
  static constexpr IID kIid = GUID::Parse("A38D9567-5A9C-4F3C-B293-8EB415B279BA");

  virtual HRESULT GetDeviceID(IID* out) = 0;

 protected:
  ~IMFVideoDeviceID() = default;
};

// ---- The mixer. Any thread may call it.

inline constexpr DWORD MFT_SET_TYPE_TEST_ONLY = 1;

struct IMFTransform : IUnknown {
  static constexpr IID kIid = GUID::Parse("BF94C121-5B05-4E6F-8000-BA598961414D");

  virtual HRESULT GetAttributes(IMFAttributes** out) = 0;
  // MF_E_NO_MORE_TYPES behind the last one.
  virtual HRESULT GetOutputAvailableType(DWORD stream, DWORD index, IMFMediaType** out) = 0;
  virtual HRESULT SetOutputType(DWORD stream, IMFMediaType* type, DWORD flags) = 0;
  // Draws the next picture into the sample. MF_E_TRANSFORM_NEED_MORE_INPUT without one. A
  // sample that still has its time gets its own picture anew, under the overlay of now.
  virtual HRESULT ProcessOutput(IMFSample* sample) = 0;

 protected:
  ~IMFTransform() = default;
};

struct DXVA2_VideoProcessorCaps {
  UINT DeviceCaps;  // 1 is hardware, 2 emulated, 4 software
};

struct IMFVideoProcessor : IUnknown {
  static constexpr IID kIid = GUID::Parse("6AB0000C-FECE-4D1F-A2AC-A9573530656E");

  // The modes are in task memory. With null for them it only counts.
  virtual HRESULT GetAvailableVideoProcessorModes(UINT* count, GUID** modes) = 0;
  virtual HRESULT GetVideoProcessorCaps(const GUID* mode, DXVA2_VideoProcessorCaps* out) = 0;
  virtual HRESULT SetVideoProcessorMode(const GUID* mode) = 0;

 protected:
  ~IMFVideoProcessor() = default;
};

inline constexpr DWORD MFVideoAlphaBitmap_Alpha = 0x20;

struct MFVideoAlphaBitmapParams {
  DWORD dwFlags;  // without MFVideoAlphaBitmap_Alpha the bitmap is opaque
  DWORD clrSrcKey;
  RECT rcSrc;
  NormalizedRect nrcDest;
  float fAlpha;
  DWORD dwFilterMode;
};

struct MFVideoAlphaBitmap {
  const video::Picture* bitmap;  // RGB; read during the call
  MFVideoAlphaBitmapParams params;
};

// An overlay on the pictures that are mixed from now on.
struct IMFVideoMixerBitmap : IUnknown {
  static constexpr IID kIid = GUID::Parse("814C7B20-0FDB-4EEC-AF8F-F957C8F69EDC");

  // One pixel over the whole picture; anything else is E_NOTIMPL.
  virtual HRESULT SetAlphaBitmap(const MFVideoAlphaBitmap* bitmap) = 0;
  // Both fail without a bitmap. An update changes the alpha alone.
  virtual HRESULT GetAlphaBitmapParameters(MFVideoAlphaBitmapParams* out) = 0;
  virtual HRESULT UpdateAlphaBitmapParameters(const MFVideoAlphaBitmapParams* parameters) = 0;

 protected:
  ~IMFVideoMixerBitmap() = default;
};

// ---- The presenter

// Tells the graph's stream time, which stands still while paused and is 0 after a seek.
struct IMFClock : IUnknown {
  static constexpr IID kIid = GUID::Parse("2EB1E945-18B8-4139-9B1A-D5D584818530");

  virtual HRESULT GetCorrelatedTime(LONGLONG* clock_time, LONGLONG* system_time) = 0;

 protected:
  ~IMFClock() = default;
};

inline constexpr LONGLONG PRESENTATION_CURRENT_POSITION = INT64_MAX;

// On the graph's thread.
struct IMFClockStateSink : IUnknown {
  // After a stop or a flush; else the clock restarts.
  virtual HRESULT OnClockStart(LONGLONG system_time, LONGLONG offset) = 0;
  virtual HRESULT OnClockStop(LONGLONG system_time) = 0;
  virtual HRESULT OnClockPause(LONGLONG system_time) = 0;
  virtual HRESULT OnClockRestart(LONGLONG system_time) = 0;
  virtual HRESULT OnClockSetRate(LONGLONG system_time, float rate) = 0;

 protected:
  ~IMFClockStateSink() = default;
};

enum MFVP_MESSAGE_TYPE : uint32_t {
  MFVP_MESSAGE_FLUSH,
  MFVP_MESSAGE_INVALIDATEMEDIATYPE,  // a failure refuses the connection, or aborts the graph
  MFVP_MESSAGE_PROCESSINPUTNOTIFY,   // the mixer has a picture; also while paused
  MFVP_MESSAGE_BEGINSTREAMING,
  MFVP_MESSAGE_ENDSTREAMING,
  MFVP_MESSAGE_ENDOFSTREAM,  // the mixer is empty; the presenter answers with EC_COMPLETE
  MFVP_MESSAGE_STEP,
  MFVP_MESSAGE_CANCELSTEP,
};

struct IMFVideoPresenter : IMFClockStateSink {
  static constexpr IID kIid = GUID::Parse("29AFF080-182A-4A5D-AF3B-448F3A6346CB");

  // On the graph's thread, or on the streaming thread.
  virtual HRESULT ProcessMessage(MFVP_MESSAGE_TYPE message, uintptr_t parameter) = 0;
  virtual HRESULT GetCurrentMediaType(IMFVideoMediaType** out) = 0;

 protected:
  ~IMFVideoPresenter() = default;
};

// The render service has IMFClock and IMediaEventSink, the mixer service IMFTransform.
struct IMFTopologyServiceLookup : IUnknown {
  static constexpr IID kIid = GUID::Parse("FA993889-4383-415A-A930-DD472A8CF6F7");

  virtual HRESULT LookupService(const GUID& service, REFIID iid, void** out) = 0;

 protected:
  ~IMFTopologyServiceLookup() = default;
};

struct IMFTopologyServiceLookupClient : IUnknown {
  static constexpr IID kIid = GUID::Parse("FA99388A-4383-415A-A930-DD472A8CF6F7");

  // The lookup serves during the call only.
  virtual HRESULT InitServicePointers(IMFTopologyServiceLookup* lookup) = 0;
  // At the filter's end.
  virtual HRESULT ReleaseServicePointers() = 0;

 protected:
  ~IMFTopologyServiceLookupClient() = default;
};

inline constexpr DWORD MFVideoRenderPrefs_DoNotClipToDevice = 0x2;
inline constexpr DWORD MFVideoRenderPrefs_AllowOutputThrottling = 0x4;
inline constexpr DWORD MFVideoRenderPrefs_AllowBatching = 0x20;
inline constexpr DWORD MFVideoRenderPrefs_AllowScaling = 0x80;

// A presenter's, through the render service. Any thread may call it.
struct IMFVideoDisplayControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("A490B1E4-AB84-4D31-A1B2-181E03B1077A");

  virtual HRESULT SetVideoPosition(const NormalizedRect* source, const RECT* destination) = 0;
  virtual HRESULT SetVideoWindow(HWND window) = 0;
  virtual HRESULT RepaintVideo() = 0;
  virtual HRESULT SetRenderingPrefs(DWORD flags) = 0;

 protected:
  ~IMFVideoDisplayControl() = default;
};

// ---- The filter

struct IMFVideoRenderer : IUnknown {
  static constexpr IID kIid = GUID::Parse("DFDFD197-A9CA-43D8-B341-6AF3503792CD");

  // Once, before the connection. Another mixer than its own is E_NOTIMPL.
  virtual HRESULT InitializeRenderer(IMFTransform* mixer, IMFVideoPresenter* presenter) = 0;

 protected:
  ~IMFVideoRenderer() = default;
};
