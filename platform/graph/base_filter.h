// The base of every filter: state, clock, place in the graph.
#pragma once

#include <atomic>
#include <mutex>

#include "common/unknown.h"
#include "platform/base/lock.h"
#include "platform/graph/filter_graph.h"

namespace base_classes_port {

class BasePin;

// A filter owns its pins and tells them through GetPinCount and GetPin; the
// references of a pin count on its filter.
//
// The graph changes the state, and connections, under the filter's lock.
// Streaming threads never take that lock: Stop may hold it while it waits for
// them. What they need is readable without: state, clock, stream time, events.
//
// On a streaming thread a filter asks its own GetSyncSource for the graph's
// clock. It holds no reference on the graph there: that could become the last
// one, and a thread can't tear down a graph that waits for it.
class BaseFilter : public zenmo::Implements<IBaseFilter, IAMovieSetup> {
 public:
  // `name` is for diagnostics: a filter's name in the graph is the one that it
  // is added with. `result` is left alone, it takes a derived class's failures.
  BaseFilter(const char* name, IUnknown* outer, base::Lock* lock, REFCLSID clsid, HRESULT* result);

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  virtual int GetPinCount() = 0;
  // Null when there is no such pin. The caller gets no reference.
  virtual BasePin* GetPin(int index) = 0;
  // Grows with every change of the set of pins.
  virtual LONG GetPinVersion() { return pin_version_; }
  // The clock's time since Run. VFW_E_NO_CLOCK without a clock.
  virtual HRESULT StreamTime(REFERENCE_TIME* out);

  // IMediaFilter. Each passes the change on to the pins that are connected:
  // Pause out of the stopped state calls their Active, Run their Run, Stop
  // their Inactive.
  HRESULT GetClassID(CLSID* out) override;
  HRESULT Stop() override;
  HRESULT Pause() override;
  HRESULT Run(REFERENCE_TIME start) override;
  HRESULT GetState(FilterState* out) override;
  HRESULT SetSyncSource(IReferenceClock* clock) override;
  HRESULT GetSyncSource(IReferenceClock** out) override;

  // IBaseFilter
  HRESULT EnumPins(IEnumPins** out) override;
  HRESULT FindPin(const std::wstring& id, IPin** out) override;
  HRESULT QueryFilterInfo(FilterInfo* out) override;
  HRESULT JoinFilterGraph(IFilterGraph* graph, const wchar_t* name) override;
  HRESULT QueryVendorInfo(std::wstring* out) override { return E_NOTIMPL; }

  // IAMovieSetup
  HRESULT Register() override { return S_FALSE; }
  HRESULT Unregister() override { return S_FALSE; }

  bool IsStopped() const { return state_ == FilterState::kStopped; }
  bool IsRunning() const { return state_ == FilterState::kRunning; }
  // Reports to the graph, from any thread. VFW_E_NOT_IN_GRAPH outside a graph.
  HRESULT NotifyEvent(LONG code, intptr_t param1, intptr_t param2);
  // After adding or removing pins: enumerators that are out become stale. Pins
  // that are removed stay until the filter goes, since others may hold them.
  void IncrementPinVersion() { ++pin_version_; }

  const std::string& object_name() const { return object_name_; }
  base::Lock* filter_lock() const { return lock_; }

 protected:
  // Changed under the filter's lock only.
  std::atomic<FilterState> state_{FilterState::kStopped};

 private:
  const std::string object_name_;
  base::Lock* const lock_;
  const CLSID clsid_;
  std::atomic<LONG> pin_version_{1};

  std::atomic<IMediaEventSink*> sink_{nullptr};  // the graph; it tells when it goes

  std::mutex mutex_;  // the innermost lock, for what follows
  scoped_refptr<IReferenceClock> clock_;
  REFERENCE_TIME start_ = 0;
  std::wstring name_;
  IFilterGraph* graph_ = nullptr;
};

}  // namespace base_classes_port
