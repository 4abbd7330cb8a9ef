// A graph of connected filters, and the interfaces through which it is built
// and driven.
//
//   scoped_refptr<IFilterGraph> graph;
//   CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
//
// The object answers IFilterGraph, IMediaControl, IMediaSeeking, IMediaEventEx,
// IMediaEventSink and IMediaFilter. Any thread may call it. State changes,
// seeks and changes of the filters exclude each other, but a filter may call
// back in the middle of one, on the same thread. Event calls, the question for
// the clock (IMediaFilter::GetSyncSource) and the duration never wait for them.
#pragma once

#include "platform/base/callback.h"
#include "platform/graph/interfaces.h"
#include "platform/win32/com.h"

inline constexpr CLSID CLSID_FilterGraph = GUID::Parse("E436EBB3-524F-11CE-9F53-0020AF0BA770");

struct IFilterGraph : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A8689F-0AD4-11CE-B03A-0020AF0BA770");

  // Keeps a reference. VFW_S_DUPLICATE_NAME when the name was taken: the filter
  // got another one.
  virtual HRESULT AddFilter(IBaseFilter* filter, const wchar_t* name) = 0;
  // Disconnects all its pins on both sides first.
  virtual HRESULT RemoveFilter(IBaseFilter* filter) = 0;
  // In the order of adding.
  virtual HRESULT EnumFilters(IEnumFilters** out) = 0;
  // VFW_E_NOT_FOUND for an unknown name.
  virtual HRESULT FindFilterByName(const wchar_t* name, IBaseFilter** out) = 0;
  // These two pins and nothing between them.
  virtual HRESULT ConnectDirect(IPin* output, IPin* input, const MediaType* type) = 0;

 protected:
  ~IFilterGraph() = default;
};

struct IMediaControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A868B1-0AD4-11CE-B03A-0020AF0BA770");

  // Neither waits until the renderers have their first sample.
  virtual HRESULT Run() = 0;
  virtual HRESULT Pause() = 0;
  // Returns when no streaming thread runs any more. The position stays.
  virtual HRESULT Stop() = 0;

 protected:
  ~IMediaControl() = default;
};

inline constexpr GUID TIME_FORMAT_MEDIA_TIME = GUID::Parse("7B785574-8C82-11CF-BC0C-00AA00AC74F6");

inline constexpr DWORD AM_SEEKING_NoPositioning = 0;
inline constexpr DWORD AM_SEEKING_AbsolutePositioning = 1;
inline constexpr DWORD AM_SEEKING_RelativePositioning = 2;
inline constexpr DWORD AM_SEEKING_PositioningBitsMask = 3;

inline constexpr DWORD AM_SEEKING_CanSeekAbsolute = 0x1;
inline constexpr DWORD AM_SEEKING_CanSeekForwards = 0x2;
inline constexpr DWORD AM_SEEKING_CanSeekBackwards = 0x4;
inline constexpr DWORD AM_SEEKING_CanGetStopPos = 0x10;
inline constexpr DWORD AM_SEEKING_CanGetDuration = 0x20;

// The splitter implements it for its container, the graph for its host. What one
// of them leaves out answers E_NOTIMPL.
struct IMediaSeeking : IUnknown {
  static constexpr IID kIid = GUID::Parse("36B73880-C2C8-11CF-8B46-00805F6CEF60");

  virtual HRESULT GetCapabilities(DWORD* out) { return E_NOTIMPL; }
  virtual HRESULT CheckCapabilities(DWORD* capabilities) { return E_NOTIMPL; }
  virtual HRESULT IsFormatSupported(const GUID* format) { return E_NOTIMPL; }
  virtual HRESULT QueryPreferredFormat(GUID* out) { return E_NOTIMPL; }
  virtual HRESULT GetTimeFormat(GUID* out) { return E_NOTIMPL; }
  virtual HRESULT IsUsingTimeFormat(const GUID* format) { return E_NOTIMPL; }
  virtual HRESULT SetTimeFormat(const GUID* format) { return E_NOTIMPL; }
  virtual HRESULT GetDuration(LONGLONG* out) = 0;
  virtual HRESULT GetStopPosition(LONGLONG* out) = 0;
  virtual HRESULT GetCurrentPosition(LONGLONG* out) { return E_NOTIMPL; }
  virtual HRESULT ConvertTimeFormat(LONGLONG* target, const GUID* target_format, LONGLONG source,
                                    const GUID* source_format) {
    return E_NOTIMPL;
  }
  // A splitter begins anew at the position, even when it is there already.
  virtual HRESULT SetPositions(LONGLONG* current, DWORD current_flags, LONGLONG* stop,
                               DWORD stop_flags) = 0;
  virtual HRESULT GetPositions(LONGLONG* current, LONGLONG* stop) { return E_NOTIMPL; }
  virtual HRESULT GetAvailable(LONGLONG* earliest, LONGLONG* latest) { return E_NOTIMPL; }
  virtual HRESULT SetRate(double rate) { return E_NOTIMPL; }
  virtual HRESULT GetRate(double* out) { return E_NOTIMPL; }
  virtual HRESULT GetPreroll(LONGLONG* out) { return E_NOTIMPL; }

 protected:
  ~IMediaSeeking() = default;
};

struct IMediaEventEx : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A868C0-0AD4-11CE-B03A-0020AF0BA770");

  // Never waits. E_ABORT when there is no event.
  virtual HRESULT GetEvent(LONG* code, intptr_t* param1, intptr_t* param2) = 0;
  // After each event that GetEvent gave.
  virtual HRESULT FreeEventParams(LONG code, intptr_t param1, intptr_t param2) = 0;
  // `on_events` is called on any thread when there are new events, at once if
  // there are some already. It only posts a task: it may not call the graph.
  // After SetNotify(nullptr) has returned it isn't called any more.
  virtual HRESULT SetNotify(base::Closure on_events) = 0;

 protected:
  ~IMediaEventEx() = default;
};

// Where filters report; BaseFilter::NotifyEvent does it for them.
struct IMediaEventSink : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A868A2-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT Notify(LONG code, intptr_t param1, intptr_t param2) = 0;

 protected:
  ~IMediaEventSink() = default;
};

// Whoever includes this header can create the class.
HRESULT CreateFilterGraph(IUnknown* outer, REFIID iid, void** out);
inline const RegisteredClass kFilterGraphClass(CLSID_FilterGraph, &CreateFilterGraph);
