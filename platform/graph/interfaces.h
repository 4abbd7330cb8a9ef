// How filters, pins, samples and clocks speak to each other.
//
// Every interface pointer that an operation hands out carries a reference for
// the caller; PinInfo and FilterInfo hold theirs themselves. Times count
// 100 ns units.
#pragma once

#include <string>

#include "platform/base/ref_counted.h"
#include "platform/base/waitable_event.h"
#include "platform/graph/media_time.h"
#include "platform/graph/media_type.h"
#include "platform/graph/result_codes.h"
#include "platform/win32/unknown.h"

struct IBaseFilter;
struct IFilterGraph;
struct IPin;

enum class PinDirection { kInput, kOutput };
enum class FilterState { kStopped, kPaused, kRunning };

// ---- Samples

// The stream id of ordinary media data.
inline constexpr DWORD AM_STREAM_MEDIA = 0;

// A buffer of an allocator, on its way from pin to pin. The last Release gives
// it back.
struct IMediaSample : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A8689A-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT GetPointer(BYTE** out) = 0;
  virtual LONG GetSize() = 0;  // of the whole buffer
  // As long as the buffer when it comes from the allocator.
  virtual LONG GetActualDataLength() = 0;
  virtual HRESULT SetActualDataLength(LONG length) = 0;

  // Stream time, counted from the last seek target. VFW_E_SAMPLE_TIME_NOT_SET
  // without times; VFW_S_NO_STOP_TIME when only the start is known, and *end is
  // a unit later then.
  virtual HRESULT GetTime(REFERENCE_TIME* start, REFERENCE_TIME* end) = 0;
  // Null pointers clear the times.
  virtual HRESULT SetTime(const REFERENCE_TIME* start, const REFERENCE_TIME* end) = 0;
  virtual HRESULT GetMediaTime(LONGLONG* start, LONGLONG* end) = 0;
  virtual HRESULT SetMediaTime(const LONGLONG* start, const LONGLONG* end) = 0;

  // S_OK for yes, S_FALSE for no.
  virtual HRESULT IsSyncPoint() = 0;
  virtual HRESULT SetSyncPoint(BOOL value) = 0;
  virtual HRESULT IsPreroll() = 0;
  virtual HRESULT SetPreroll(BOOL value) = 0;
  virtual HRESULT IsDiscontinuity() = 0;
  virtual HRESULT SetDiscontinuity(BOOL value) = 0;

  // The type that begins with this sample. S_FALSE, and *out as it was, when
  // the type doesn't change. Null takes it away.
  virtual HRESULT GetMediaType(MediaType* out) = 0;
  virtual HRESULT SetMediaType(const MediaType* type) = 0;

  // AM_STREAM_MEDIA, unless the sample carries something else than media.
  virtual DWORD GetStreamId() = 0;
  virtual HRESULT SetStreamId(DWORD id) = 0;

 protected:
  ~IMediaSample() = default;
};

struct AllocatorProperties {
  LONG count = 0;   // buffers
  LONG size = 0;    // bytes of each, without the prefix
  LONG align = 0;   // a power of two
  LONG prefix = 0;  // bytes before each buffer
};

// Owns a fixed number of buffers. Any thread may call it.
struct IMemAllocator : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A8689C-0AD4-11CE-B03A-0020AF0BA770");

  // VFW_E_ALREADY_COMMITTED between Commit and Decommit,
  // VFW_E_BUFFERS_OUTSTANDING while samples are still held.
  virtual HRESULT SetProperties(const AllocatorProperties* requested,
                                AllocatorProperties* actual) = 0;
  virtual HRESULT GetProperties(AllocatorProperties* out) = 0;
  virtual HRESULT Commit() = 0;
  // Ends every wait in GetBuffer. Samples that are out keep their memory.
  virtual HRESULT Decommit() = 0;
  // Waits for a free buffer. VFW_E_NOT_COMMITTED outside Commit and Decommit.
  virtual HRESULT GetBuffer(IMediaSample** out) = 0;

 protected:
  ~IMemAllocator() = default;
};

// ---- Pins

struct PinInfo {
  scoped_refptr<IBaseFilter> filter;
  PinDirection direction = PinDirection::kInput;
  std::wstring name;
};

struct IEnumMediaTypes : IUnknown {
  static constexpr IID kIid = GUID::Parse("89C31040-846B-11CE-97D3-00AA0055595A");

  // Fills up to `count` types: S_OK for all of them, S_FALSE for fewer.
  virtual HRESULT Next(ULONG count, MediaType* types, ULONG* fetched) = 0;
  virtual HRESULT Reset() = 0;

 protected:
  ~IEnumMediaTypes() = default;
};

// The flow calls (EndOfStream, BeginFlush, EndFlush, NewSegment) go to input
// pins; all others belong to the thread that controls the graph.
struct IPin : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A86891-0AD4-11CE-B03A-0020AF0BA770");

  // On the output pin. Without a type the partner's offers are tried, then its
  // own.
  virtual HRESULT Connect(IPin* receiver, const MediaType* type) = 0;
  // What Connect calls on the input pin.
  virtual HRESULT ReceiveConnection(IPin* connector, const MediaType* type) = 0;
  // This side only: the partner is told on its own. S_FALSE when unconnected,
  // VFW_E_NOT_STOPPED while the filter isn't stopped.
  virtual HRESULT Disconnect() = 0;
  // VFW_E_NOT_CONNECTED without a partner.
  virtual HRESULT ConnectedTo(IPin** out) = 0;
  virtual HRESULT ConnectionMediaType(MediaType* out) = 0;

  virtual HRESULT QueryPinInfo(PinInfo* out) = 0;
  virtual HRESULT QueryDirection(PinDirection* out) = 0;
  virtual HRESULT QueryId(std::wstring* out) = 0;
  // S_OK or S_FALSE.
  virtual HRESULT QueryAccept(const MediaType* type) = 0;
  virtual HRESULT EnumMediaTypes(IEnumMediaTypes** out) = 0;
  virtual HRESULT QueryInternalConnections(IPin** pins, ULONG* count) = 0;

  // In order with the samples, on the streaming thread.
  virtual HRESULT EndOfStream() = 0;
  // Throw away what is held and refuse more, until EndFlush. The sender's
  // streaming thread has to come back from its call in between.
  virtual HRESULT BeginFlush() = 0;
  virtual HRESULT EndFlush() = 0;
  virtual HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) = 0;

 protected:
  ~IPin() = default;
};

// The input pin's side of the data path.
struct IMemInputPin : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A8689D-0AD4-11CE-B03A-0020AF0BA770");

  // The allocator that the pin would like to be used.
  virtual HRESULT GetAllocator(IMemAllocator** out) = 0;
  // The one that will be used; read_only: its buffers may not be changed.
  virtual HRESULT NotifyAllocator(IMemAllocator* allocator, BOOL read_only) = 0;
  virtual HRESULT GetAllocatorRequirements(AllocatorProperties* out) = 0;
  // On the streaming thread; it may block until the sample is used. S_FALSE:
  // send no more (the pin is being flushed, or the stream is over).
  virtual HRESULT Receive(IMediaSample* sample) = 0;

 protected:
  ~IMemInputPin() = default;
};

// The output pin's side of a connection in which the receiver reads.
struct IAsyncReader : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A868AA-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT RequestAllocator(IMemAllocator* preferred, AllocatorProperties* requested,
                                   IMemAllocator** out) = 0;
  virtual HRESULT Request(IMediaSample* sample, uintptr_t context) = 0;
  virtual HRESULT WaitForNext(DWORD timeout, IMediaSample** sample, uintptr_t* context) = 0;
  virtual HRESULT SyncReadAligned(IMediaSample* sample) = 0;
  virtual HRESULT SyncRead(LONGLONG position, LONG length, BYTE* buffer) = 0;
  virtual HRESULT Length(LONGLONG* total, LONGLONG* available) = 0;
  virtual HRESULT BeginFlush() = 0;
  virtual HRESULT EndFlush() = 0;

 protected:
  ~IAsyncReader() = default;
};

struct Quality {
  enum Type { kFamine, kFlood };
  Type type = kFamine;
  LONG proportion = 1000;  // of the data that should come, in thousandths
  REFERENCE_TIME late = 0;
  REFERENCE_TIME time_stamp = 0;
};

// A renderer that can't keep up tells the pin above it.
struct IQualityControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A868A5-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT Notify(IBaseFilter* self, Quality quality) = 0;

 protected:
  ~IQualityControl() = default;
};

// ---- Clocks

// Any thread may call it.
struct IReferenceClock : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A86897-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT GetTime(REFERENCE_TIME* out) = 0;
  // Signals the event when the clock reaches base + stream, at once if it is
  // past that. The event must live until then or until Unadvise has returned.
  virtual HRESULT AdviseTime(REFERENCE_TIME base, REFERENCE_TIME stream, base::WaitableEvent* event,
                             intptr_t* cookie) = 0;
  // S_FALSE for a cookie that has been served.
  virtual HRESULT Unadvise(intptr_t cookie) = 0;

 protected:
  ~IReferenceClock() = default;
};

// ---- Filters

struct IPersist : IUnknown {
  static constexpr IID kIid = GUID::Parse("0000010C-0000-0000-C000-000000000046");

  virtual HRESULT GetClassID(CLSID* out) = 0;

 protected:
  ~IPersist() = default;
};

// The graph calls the state changes of its filters.
struct IMediaFilter : IPersist {
  static constexpr IID kIid = GUID::Parse("56A86899-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT Stop() = 0;
  virtual HRESULT Pause() = 0;
  // `start` is the clock's time at which stream time is 0.
  virtual HRESULT Run(REFERENCE_TIME start) = 0;
  virtual HRESULT GetState(FilterState* out) = 0;
  virtual HRESULT SetSyncSource(IReferenceClock* clock) = 0;
  // S_OK with a null clock when there is none.
  virtual HRESULT GetSyncSource(IReferenceClock** out) = 0;

 protected:
  ~IMediaFilter() = default;
};

struct IEnumPins : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A86892-0AD4-11CE-B03A-0020AF0BA770");

  // Fills up to `count` pins: S_OK for all of them, S_FALSE for fewer.
  // VFW_E_ENUM_OUT_OF_SYNC once the filter has changed its pins, until Reset.
  virtual HRESULT Next(ULONG count, IPin** pins, ULONG* fetched) = 0;
  virtual HRESULT Reset() = 0;

 protected:
  ~IEnumPins() = default;
};

struct FilterInfo {
  std::wstring name;                  // in the graph
  scoped_refptr<IFilterGraph> graph;  // null outside a graph
};

struct IBaseFilter : IMediaFilter {
  static constexpr IID kIid = GUID::Parse("56A86895-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT EnumPins(IEnumPins** out) = 0;
  virtual HRESULT FindPin(const std::wstring& id, IPin** out) = 0;
  virtual HRESULT QueryFilterInfo(FilterInfo* out) = 0;
  // From the graph only. No reference is taken: the graph tells with a null
  // that it goes.
  virtual HRESULT JoinFilterGraph(IFilterGraph* graph, const wchar_t* name) = 0;
  virtual HRESULT QueryVendorInfo(std::wstring* out) = 0;

 protected:
  ~IBaseFilter() = default;
};

// Setting a filter up in the machine's lists. The filters of this system have
// nothing to set up.
struct IAMovieSetup : IUnknown {
  static constexpr IID kIid = GUID::Parse("A3D8CEC0-7E5A-11CF-BBC5-00805F6CEF20");

  virtual HRESULT Register() = 0;
  virtual HRESULT Unregister() = 0;

 protected:
  ~IAMovieSetup() = default;
};

struct IEnumFilters : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A86893-0AD4-11CE-B03A-0020AF0BA770");

  // Fills up to `count` filters: S_OK for all of them, S_FALSE for fewer. It
  // goes through the filters that were there when it was made.
  virtual HRESULT Next(ULONG count, IBaseFilter** filters, ULONG* fetched) = 0;
  virtual HRESULT Reset() = 0;

 protected:
  ~IEnumFilters() = default;
};

// IFilterGraph itself, and how a host drives a graph: filter_graph.h.
