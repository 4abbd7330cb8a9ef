/*
 * Takes a filter between stopped, paused and running by calling its connected pins, and keeps its
 * clock, start time and place in the graph. State changes hold the filter's lock, while clock,
 * start, name and graph sit behind mutex_, so that streaming threads can read them during a Stop.
 * Events go straight to the sink that JoinFilterGraph stored.
 */
#include "platform/graph/base_filter.h"

#include "platform/graph/base_pin.h"

namespace base_classes_port {
namespace {

// Holds a reference on the filter, so the pins stay reachable even if the caller has let go of it.
// The version taken at creation is compared in each Next, so one walk doesn't mix two sets of
// pins.
class PinEnumerator : public zenmo::Implements<IEnumPins> {
 public:
  explicit PinEnumerator(BaseFilter* filter) : filter_(filter), version_(filter->GetPinVersion()) {}

  HRESULT Next(ULONG count, IPin** pins, ULONG* fetched) override {
    if (!pins) return E_POINTER;
    if (fetched) *fetched = 0;
    if (version_ != filter_->GetPinVersion()) return VFW_E_ENUM_OUT_OF_SYNC;
    ULONG found = 0;
    // Asked for three pins with two left, this stores two, reports two and returns S_FALSE. Each
    // stored pin carries a reference that the caller has to release.
    for (; found < count; ++found) {
      BasePin* pin = filter_->GetPin(position_);
      if (!pin) break;
      ++position_;
      pin->AddRef();
      pins[found] = pin;
    }
    if (fetched) *fetched = found;
    return found == count ? S_OK : S_FALSE;
  }
  // The way back from VFW_E_ENUM_OUT_OF_SYNC: the walk starts over with the current version.
  HRESULT Reset() override {
    position_ = 0;
    version_ = filter_->GetPinVersion();
    return S_OK;
  }

 private:
  const scoped_refptr<BaseFilter> filter_;
  LONG version_;
  int position_ = 0;
};

}  // namespace

BaseFilter::BaseFilter(const char* name, IUnknown* outer, base::Lock* lock, REFCLSID clsid,
                       HRESULT*)
    : ImplementsOn(outer), object_name_(name ? name : ""), lock_(lock), clsid_(clsid) {}

HRESULT BaseFilter::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (!out) return E_POINTER;
  // Both are bases of IBaseFilter, so that one face answers for them.
  if (iid == IPersist::kIid || iid == IMediaFilter::kIid) {
    Answer<IBaseFilter>(this, out);
    return S_OK;
  }
  return ImplementsOn::NonDelegatingQueryInterface(iid, out);
}

HRESULT BaseFilter::StreamTime(REFERENCE_TIME* out) {
  if (!out) return E_POINTER;
  std::lock_guard hold(mutex_);
  if (!clock_) return VFW_E_NO_CLOCK;
  const HRESULT result = clock_->GetTime(out);
  // With a start of 1000 and a clock at 1500 the stream time is 500; before the start it is
  // negative.
  if (SUCCEEDED(result)) *out -= start_;
  return result;
}

HRESULT BaseFilter::GetClassID(CLSID* out) {
  if (!out) return E_POINTER;
  *out = clsid_;
  return S_OK;
}

HRESULT BaseFilter::Stop() {
  base::AutoLock hold(*lock_);
  HRESULT result = S_OK;
  // The state changes only behind this loop, so a pin's Inactive still sees the old one. An
  // already stopped filter skips its pins.
  for (int i = 0; !IsStopped() && i < GetPinCount(); ++i) {
    BasePin* pin = GetPin(i);
    if (!pin || !pin->IsConnected()) continue;
    const HRESULT stopped = pin->Inactive();
    // The first failure is what the caller gets, but the remaining pins are still told and the
    // filter still ends up stopped.
    if (FAILED(stopped) && SUCCEEDED(result)) result = stopped;
  }
  state_ = FilterState::kStopped;
  return result;
}

HRESULT BaseFilter::Pause() {
  base::AutoLock hold(*lock_);
  // Pins are activated only out of the stopped state; from running, just the state changes.
  for (int i = 0; IsStopped() && i < GetPinCount(); ++i) {
    BasePin* pin = GetPin(i);
    if (!pin || !pin->IsConnected()) continue;
    const HRESULT result = pin->Active();
    if (SUCCEEDED(result)) continue;
    // Undoes the pins before the one that failed, last first. The failed pin itself gets no
    // Inactive, and the filter stays stopped.
    while (--i >= 0) {
      if (GetPin(i) && GetPin(i)->IsConnected()) GetPin(i)->Inactive();
    }
    return result;
  }
  state_ = FilterState::kPaused;
  return S_OK;
}

HRESULT BaseFilter::Run(REFERENCE_TIME start) {
  base::AutoLock hold(*lock_);
  if (IsStopped()) {
    // Pause takes the filter's lock again on this thread, so that lock has to allow nesting.
    const HRESULT result = Pause();
    if (FAILED(result)) return result;
  }
  {
    std::lock_guard guard(mutex_);
    start_ = start;
  }
  // The new start is already stored here: Run on a running filter shifts the stream time without
  // telling the pins again.
  if (IsRunning()) return S_OK;
  // First the state: a pin whose stream has ended looks at it on the streaming
  // thread, and at what its Run has left.
  state_ = FilterState::kRunning;
  for (int i = 0; i < GetPinCount(); ++i) {
    BasePin* pin = GetPin(i);
    if (!pin || !pin->IsConnected()) continue;
    const HRESULT result = pin->Run(start);
    if (SUCCEEDED(result)) continue;
    state_ = FilterState::kPaused;
    return result;
  }
  return S_OK;
}

// Takes no lock, so during a Stop that waits for its pins it answers at once, with the old state.
HRESULT BaseFilter::GetState(FilterState* out) {
  if (!out) return E_POINTER;
  *out = state_;
  return S_OK;
}

HRESULT BaseFilter::SetSyncSource(IReferenceClock* clock) {
  scoped_refptr<IReferenceClock> held = clock;  // the old one goes outside the lock
  std::lock_guard hold(mutex_);
  std::swap(clock_, held);
  return S_OK;
}

// Without a clock this still succeeds and hands out null.
HRESULT BaseFilter::GetSyncSource(IReferenceClock** out) {
  if (!out) return E_POINTER;
  std::lock_guard hold(mutex_);
  *out = scoped_refptr<IReferenceClock>(clock_).Detach();
  return S_OK;
}

HRESULT BaseFilter::EnumPins(IEnumPins** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<PinEnumerator>(this).Detach();
  return S_OK;
}

HRESULT BaseFilter::FindPin(const std::wstring& id, IPin** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  for (int i = 0; i < GetPinCount(); ++i) {
    std::wstring own;
    BasePin* pin = GetPin(i);
    // A pin that can't tell its id is passed over, and the first match wins.
    if (!pin || FAILED(pin->QueryId(&own)) || own != id) continue;
    pin->AddRef();
    *out = pin;
    return S_OK;
  }
  return VFW_E_NOT_FOUND;
}

HRESULT BaseFilter::QueryFilterInfo(FilterInfo* out) {
  if (!out) return E_POINTER;
  // JoinFilterGraph writes both under the same lock, so name and graph belong together.
  std::lock_guard hold(mutex_);
  out->name = name_;
  out->graph = graph_;
  return S_OK;
}

HRESULT BaseFilter::JoinFilterGraph(IFilterGraph* graph, const wchar_t* name) {
  // The graph outlives its filters' membership: neither face is counted.
  sink_ = zenmo::Query<IMediaEventSink>(graph).get();
  std::lock_guard hold(mutex_);
  graph_ = graph;
  name_ = name ? name : L"";
  return S_OK;
}

HRESULT BaseFilter::NotifyEvent(LONG code, intptr_t param1, intptr_t param2) {
  // Loaded once, so that the pointer tested is the one called even if another thread changes sink_
  // in between.
  IMediaEventSink* sink = sink_;
  if (!sink) return VFW_E_NOT_IN_GRAPH;
  // The graph counts who has finished.
  if (code == EC_COMPLETE) param2 = reinterpret_cast<intptr_t>(static_cast<IBaseFilter*>(this));
  return sink->Notify(code, param1, param2);
}

}  // namespace base_classes_port
