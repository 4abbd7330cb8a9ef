/*
 * Holds a set of filters, connects and disconnects their pins, and drives them together through
 * stopped, paused and running. Each state change walks the filters with receivers before senders,
 * and Run always goes through Pause, where the clock is chosen and the streams are moved to the
 * wanted position. One member, the seeker, carries out seeks, while position_ keeps the time that
 * callers see and events_ collects what the filters report. control_lock_ is taken again by the
 * same thread when Run, Pause, Stop and SetPositions call each other, so it has to be recursive.
 */
#include "platform/graph/filter_graph.h"

#include <algorithm>
#include <vector>

#include "common/unknown.h"
#include "platform/base/lock.h"
#include "platform/base/strings.h"
#include "platform/graph/base_reference_clock.h"
#include "platform/graph/graph_events.h"
#include "platform/graph/graph_position.h"
#include "platform/graph/pin_lookup.h"

namespace {

// From the decision to run until stream time 0, so that every filter knows the
// time before it comes.
constexpr REFERENCE_TIME kStartDelay = 5 * kUnitsPerSecond / 1000;

using Filters = std::vector<scoped_refptr<IBaseFilter>>;

bool IsInput(IPin* pin) {
  // A pin that fails to tell its direction counts as an output.
  PinDirection direction;
  return SUCCEEDED(pin->QueryDirection(&direction)) && direction == PinDirection::kInput;
}

// Both sides of each connection.
HRESULT DisconnectPins(IBaseFilter* filter) {
  for (const auto& pin : PinsOf(filter)) {
    if (scoped_refptr<IPin> partner = PartnerOf(pin.get())) {
      HRESULT result = partner->Disconnect();
      // The filter's own pin is touched only once its partner has let go. The first failure ends
      // the walk, and pairs that were separated before it stay separated.
      if (SUCCEEDED(result)) result = pin->Disconnect();
      if (FAILED(result)) return result;
    }
  }
  return S_OK;
}

// Appends the filters that `filter` feeds, and then itself.
void AppendDownstreamFirst(const scoped_refptr<IBaseFilter>& filter, Filters* ordered) {
  // A filter reached by two paths, or added after one that feeds it, is listed once. For a chain A
  // to B to C, starting at A gives C, B, A, and the later calls for B and C return here.
  if (std::find(ordered->begin(), ordered->end(), filter) != ordered->end()) return;
  for (const auto& pin : PinsOf(filter.get())) {
    if (IsInput(pin.get())) continue;
    PinInfo info;
    scoped_refptr<IPin> partner = PartnerOf(pin.get());
    if (partner && SUCCEEDED(partner->QueryPinInfo(&info)) && info.filter) {
      AppendDownstreamFirst(info.filter, ordered);
    }
  }
  ordered->push_back(filter);
}

// True if at least one pin is connected and every connected pin is an input. Unconnected outputs
// don't matter, and a filter with no connection at all is no renderer, so no end is expected from
// it.
bool IsConnectedRenderer(IBaseFilter* filter) {
  bool fed = false;
  for (const auto& pin : PinsOf(filter)) {
    if (!PartnerOf(pin.get())) continue;
    if (!IsInput(pin.get())) return false;
    fed = true;
  }
  return fed;
}

// Walks a copy of the list that holds references, so filters added or removed later neither
// disturb it nor show up in it.
class FilterEnumerator : public zenmo::Implements<IEnumFilters> {
 public:
  explicit FilterEnumerator(Filters filters) : filters_(std::move(filters)) {}

  HRESULT Next(ULONG count, IBaseFilter** filters, ULONG* fetched) override {
    if (!filters) return E_POINTER;
    ULONG found = 0;
    for (; found < count && position_ < filters_.size(); ++found) {
      // Copies the reference and detaches the copy: the caller owns one, and the enumerator keeps
      // its own for after a Reset.
      filters[found] = scoped_refptr<IBaseFilter>(filters_[position_++]).Detach();
    }
    if (fetched) *fetched = found;
    return found == count ? S_OK : S_FALSE;
  }
  HRESULT Reset() override {
    position_ = 0;
    return S_OK;
  }

 private:
  const Filters filters_;
  size_t position_ = 0;
};

// Locks, each taken inside the ones before it:
//   control_lock_  filters, state changes, seeks. Stop holds it while it waits
//                  for streaming threads, so these never take it.
//   a filter's own locks
//   mutex_, and those of events_ and position_: nothing is taken inside them.
class FilterGraph : public zenmo::Implements<IFilterGraph, IMediaControl, IMediaSeeking,
                                             IMediaEventEx, IMediaEventSink, IMediaFilter> {
 public:
  ~FilterGraph() override;

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  // IFilterGraph
  HRESULT AddFilter(IBaseFilter* filter, const wchar_t* name) override;
  HRESULT RemoveFilter(IBaseFilter* filter) override;
  HRESULT EnumFilters(IEnumFilters** out) override;
  HRESULT FindFilterByName(const wchar_t* name, IBaseFilter** out) override;
  HRESULT ConnectDirect(IPin* output, IPin* input, const MediaType* type) override;

  // IMediaControl and IMediaFilter
  HRESULT Run() override;
  HRESULT Pause() override;
  HRESULT Stop() override;
  // The given start time is ignored, since the graph works out one start for its filters itself.
  HRESULT Run(REFERENCE_TIME) override { return Run(); }
  HRESULT GetState(FilterState* out) override;
  HRESULT GetClassID(CLSID* out) override;
  // It chooses by itself.
  HRESULT SetSyncSource(IReferenceClock*) override { return E_NOTIMPL; }
  HRESULT GetSyncSource(IReferenceClock** out) override;

  // IMediaSeeking. It takes absolute positions only.
  HRESULT GetDuration(LONGLONG* out) override;
  HRESULT GetStopPosition(LONGLONG* out) override;
  HRESULT GetCurrentPosition(LONGLONG* out) override;
  HRESULT GetPositions(LONGLONG* current, LONGLONG* stop) override;
  HRESULT SetPositions(LONGLONG* current, DWORD current_flags, LONGLONG* stop,
                       DWORD stop_flags) override;

  // IMediaEventEx and IMediaEventSink
  HRESULT GetEvent(LONG* code, intptr_t* param1, intptr_t* param2) override {
    return events_.Get(code, param1, param2);
  }
  HRESULT FreeEventParams(LONG, intptr_t, intptr_t) override { return S_OK; }
  HRESULT SetNotify(base::Closure on_events) override {
    events_.SetNotify(std::move(on_events));
    return S_OK;
  }
  // Filters may call this from streaming threads. It must not take control_lock_, because Stop
  // holds that while it waits for those very threads.
  HRESULT Notify(LONG code, intptr_t param1, intptr_t param2) override {
    events_.Report(code, param1, param2);
    return S_OK;
  }

 private:
  struct Member {
    scoped_refptr<IBaseFilter> filter;
    std::wstring name;
  };

  Member* Find(const std::wstring& name);
  Filters DownstreamFirst();
  void ChooseClock();
  // The filter that seeks, or null.
  scoped_refptr<IMediaSeeking> Seeker();
  void FindSeeker();
  HRESULT SeekStreams(REFERENCE_TIME target, LONGLONG* stop);

  base::Lock control_lock_;
  std::vector<Member> members_;
  // Written under control_lock_ but atomic, so that GetState can read it without waiting for a
  // state change.
  std::atomic<FilterState> state_{FilterState::kStopped};
  // Where the splitter begins at the next Pause, unless it is told otherwise.
  REFERENCE_TIME splitter_target_ = 0;

  // Guards clock_ and seeker_. Both are written with control_lock_ held as well, so Run, which
  // holds that one, may read clock_ without this mutex.
  std::mutex mutex_;
  scoped_refptr<IReferenceClock> clock_;
  scoped_refptr<IMediaSeeking> seeker_;

  GraphPosition position_;
  // Declared after position_, which its callback uses, so it is built later and destroyed earlier.
  GraphEvents events_{[this] { position_.End(); }};
};

FilterGraph::~FilterGraph() {
  // Filters have to be stopped before their pins can be disconnected. They may outlive the graph
  // if others hold them, so each is then made to forget the clock and the graph.
  Stop();
  for (const Member& member : members_) DisconnectPins(member.filter.get());
  for (const Member& member : members_) {
    member.filter->SetSyncSource(nullptr);
    member.filter->JoinFilterGraph(nullptr, nullptr);
  }
}

HRESULT FilterGraph::NonDelegatingQueryInterface(REFIID iid, void** out) {
  // IPersist is a base of IMediaFilter and is answered through it.
  if (out && iid == IPersist::kIid) {
    Answer<IMediaFilter>(this, out);
    return S_OK;
  }
  return ImplementsOn::NonDelegatingQueryInterface(iid, out);
}

// The caller holds control_lock_, and the pointer is good only until members_ changes.
FilterGraph::Member* FilterGraph::Find(const std::wstring& name) {
  auto found = std::find_if(members_.begin(), members_.end(),
                            [&](const Member& member) { return member.name == name; });
  return found == members_.end() ? nullptr : &*found;
}

HRESULT FilterGraph::AddFilter(IBaseFilter* filter, const wchar_t* wanted_name) {
  if (!filter) return E_POINTER;
  base::AutoLock hold(control_lock_);
  const std::wstring wanted = wanted_name ? wanted_name : L"";
  std::wstring name = wanted;
  // If "Video" is taken the filter becomes "Video 0001", and if that is taken too, "Video 0002".
  for (int i = 1; Find(name); ++i) name = base::StringPrintf(L"%ls %04d", wanted.c_str(), i);

  // Joining comes first, so a filter that refuses leaves the list as it was.
  const HRESULT result = filter->JoinFilterGraph(this, name.c_str());
  if (FAILED(result)) return result;
  members_.push_back({filter, name});
  FindSeeker();
  return name == wanted ? S_OK : VFW_S_DUPLICATE_NAME;
}

HRESULT FilterGraph::RemoveFilter(IBaseFilter* filter) {
  base::AutoLock hold(control_lock_);
  auto found = std::find_if(members_.begin(), members_.end(),
                            [&](const Member& member) { return member.filter == filter; });
  if (found == members_.end()) return VFW_E_NOT_FOUND;
  const HRESULT result = DisconnectPins(filter);
  if (FAILED(result)) return result;
  // Keeps a reference past the erase; the graph's may have been the last one, and `filter` is
  // still used below.
  const Member removed = std::move(*found);
  members_.erase(found);
  FindSeeker();
  filter->SetSyncSource(nullptr);
  return filter->JoinFilterGraph(nullptr, nullptr);
}

HRESULT FilterGraph::EnumFilters(IEnumFilters** out) {
  if (!out) return E_POINTER;
  base::AutoLock hold(control_lock_);
  Filters filters;
  for (const Member& member : members_) filters.push_back(member.filter);
  *out = zenmo::Make<FilterEnumerator>(std::move(filters)).Detach();
  return S_OK;
}

HRESULT FilterGraph::FindFilterByName(const wchar_t* name, IBaseFilter** out) {
  if (!name || !out) return E_POINTER;
  *out = nullptr;
  base::AutoLock hold(control_lock_);
  const Member* member = Find(name);
  if (!member) return VFW_E_NOT_FOUND;
  *out = scoped_refptr<IBaseFilter>(member->filter).Detach();
  return S_OK;
}

HRESULT FilterGraph::ConnectDirect(IPin* output, IPin* input, const MediaType* type) {
  if (!output || !input) return E_POINTER;
  base::AutoLock hold(control_lock_);
  return output->Connect(input, type);
}

Filters FilterGraph::DownstreamFirst() {
  Filters ordered;
  for (const Member& member : members_) AppendDownstreamFirst(member.filter, &ordered);
  return ordered;
}

void FilterGraph::ChooseClock() {
  scoped_refptr<IReferenceClock> clock;
  for (size_t i = 0; !clock && i < members_.size(); ++i) {
    clock = zenmo::Query<IReferenceClock>(members_[i].filter);
  }
  if (!clock) {
    clock = zenmo::Make<base_classes_port::BaseReferenceClock>("System clock", nullptr, nullptr);
  }
  // Done before mutex_ is taken, because a filter takes its own locks in this call and nothing may
  // be taken inside mutex_.
  for (const Member& member : members_) member.filter->SetSyncSource(clock.get());
  std::lock_guard hold(mutex_);
  // After the swap `clock` holds the old clock, which is released only once mutex_ is free again,
  // as `hold` is destroyed first.
  std::swap(clock_, clock);
}

HRESULT FilterGraph::Pause() {
  base::AutoLock hold(control_lock_);
  if (state_ == FilterState::kPaused) return S_OK;
  const Filters filters = DownstreamFirst();
  // Only a start from the stopped state needs a clock, a fresh set of expected ends and perhaps a
  // seek; a pause of a running graph keeps all three.
  if (state_ == FilterState::kStopped) {
    ChooseClock();
    std::set<intptr_t> renderers;
    for (const auto& filter : filters) {
      if (IsConnectedRenderer(filter.get())) {
        renderers.insert(reinterpret_cast<intptr_t>(filter.get()));
      }
    }
    events_.ExpectEnds(std::move(renderers));
    const REFERENCE_TIME target = position_.target();
    // Stop sets the position but leaves the splitter alone. After playing from 0 and stopping at 3
    // seconds, the target is 3 seconds and splitter_target_ still 0, so the splitter is moved
    // here. The result is not looked at, so a graph without a seeker can pause too.
    if (target != splitter_target_) SeekStreams(target, nullptr);
  }
  position_.Freeze();

  HRESULT result = S_OK;
  for (const auto& filter : filters) {
    result = filter->Pause();
    if (FAILED(result)) break;
  }
  // Set even after a failure: Stop returns at once when the state is kStopped, and the filters
  // that did pause would then never be stopped.
  state_ = FilterState::kPaused;
  if (FAILED(result)) Stop();
  return result;
}

HRESULT FilterGraph::Run() {
  base::AutoLock hold(control_lock_);
  if (state_ == FilterState::kRunning) return S_OK;
  HRESULT result = Pause();
  if (FAILED(result)) return result;

  events_.BeginRun();
  // One start time goes to every filter, so that their stream times agree. It lies 5 ms ahead to
  // leave time for the loop below.
  const REFERENCE_TIME start = position_.Run(clock_.get(), kStartDelay);
  const Filters filters = DownstreamFirst();
  for (const auto& filter : filters) {
    result = filter->Run(start);
    if (FAILED(result)) break;
  }
  if (SUCCEEDED(result)) {
    state_ = FilterState::kRunning;
  } else {
    // Takes back those that already run; for the others this repeats the pause. state_ was never
    // changed, so the graph remains paused.
    for (const auto& filter : filters) filter->Pause();
    position_.Freeze();
  }
  events_.EndRun(SUCCEEDED(result));
  return result;
}

HRESULT FilterGraph::Stop() {
  base::AutoLock hold(control_lock_);
  if (state_ == FilterState::kStopped) return S_OK;
  LONGLONG position = 0;
  // Read before anything stops and given back to position_ at the end, so that the next Pause
  // resumes here.
  GetCurrentPosition(&position);
  HRESULT result = S_OK;
  for (const auto& filter : DownstreamFirst()) {
    const HRESULT stopped = filter->Stop();
    // Every filter is stopped, even after one has failed, and the first failure is what the caller
    // gets.
    if (SUCCEEDED(result)) result = stopped;
  }
  state_ = FilterState::kStopped;
  position_.Seek(position);
  return result;
}

HRESULT FilterGraph::GetState(FilterState* out) {
  if (!out) return E_POINTER;
  *out = state_;
  return S_OK;
}

HRESULT FilterGraph::GetClassID(CLSID* out) {
  if (!out) return E_POINTER;
  *out = CLSID_FilterGraph;
  return S_OK;
}

HRESULT FilterGraph::GetSyncSource(IReferenceClock** out) {
  if (!out) return E_POINTER;
  // The caller gets a reference of its own. Before the first Pause there is no clock, and the
  // answer is null with S_OK.
  std::lock_guard hold(mutex_);
  *out = scoped_refptr<IReferenceClock>(clock_).Detach();
  return S_OK;
}

// Returns a reference, so callers can use the seeker without mutex_ and it stays alive even if its
// filter is removed meanwhile.
scoped_refptr<IMediaSeeking> FilterGraph::Seeker() {
  std::lock_guard hold(mutex_);
  return seeker_;
}

void FilterGraph::FindSeeker() {
  scoped_refptr<IMediaSeeking> seeker;
  for (size_t i = 0; !seeker && i < members_.size(); ++i) {
    seeker = zenmo::Query<IMediaSeeking>(members_[i].filter);
  }
  std::lock_guard hold(mutex_);
  // When the seeker is the same, splitter_target_ must survive, or the next Pause would misjudge
  // where the splitter stands. A different seeker begins at 0.
  if (seeker_ == seeker) return;
  std::swap(seeker_, seeker);
  splitter_target_ = 0;
}

HRESULT FilterGraph::GetDuration(LONGLONG* out) {
  scoped_refptr<IMediaSeeking> seeker = Seeker();
  return seeker ? seeker->GetDuration(out) : E_NOTIMPL;
}

HRESULT FilterGraph::GetStopPosition(LONGLONG* out) {
  scoped_refptr<IMediaSeeking> seeker = Seeker();
  return seeker ? seeker->GetStopPosition(out) : E_NOTIMPL;
}

HRESULT FilterGraph::GetCurrentPosition(LONGLONG* out) {
  if (!out) return E_POINTER;
  *out = position_.Get();
  return S_OK;
}

HRESULT FilterGraph::GetPositions(LONGLONG* current, LONGLONG* stop) {
  // Asked before the position. The other way round, an end that came between the two calls would
  // pass off an earlier position as the stop.
  const bool ended = position_.ended();
  const REFERENCE_TIME position = position_.Get();
  if (current) *current = position;
  if (!stop) return S_OK;
  const HRESULT result = GetStopPosition(stop);
  // A medium's duration may be rounded, or a guess: the streams know better.
  if (ended) {
    *stop = position;
  } else if (position > *stop) {
    *stop = kUnknownDuration;
  }
  return result;
}

HRESULT FilterGraph::SetPositions(LONGLONG* current, DWORD current_flags, LONGLONG* stop,
                                  DWORD stop_flags) {
  const DWORD current_mode = current_flags & AM_SEEKING_PositioningBitsMask;
  const DWORD stop_mode = stop_flags & AM_SEEKING_PositioningBitsMask;
  if ((current_mode && !current) || (stop_mode && !stop)) return E_POINTER;
  // Relative positioning is 2, so if either mode is above 1 the call is refused before anything
  // has changed.
  if (std::max(current_mode, stop_mode) > AM_SEEKING_AbsolutePositioning) return E_NOTIMPL;
  if (!current_mode && !stop_mode) return S_OK;

  base::AutoLock hold(control_lock_);
  if (!Seeker()) return E_NOTIMPL;
  LONGLONG target = 0;
  // If only the stop is given, the streams begin anew at the current position.
  GetCurrentPosition(&target);
  if (current_mode) target = *current;

  // Samples count from the new target: every filter gets a new start time.
  const bool running = state_ == FilterState::kRunning;
  if (running) {
    const HRESULT result = Pause();
    if (FAILED(result)) return result;
  }
  // Renderers that had ended will get samples again, so their ends no longer count. A stopped
  // graph needs no such call, because Pause sets up the expected ends.
  if (state_ != FilterState::kStopped) events_.ForgetEnds();
  HRESULT result = SeekStreams(target, stop_mode ? stop : nullptr);
  // position_ follows only if the streams did, so after a failed seek it keeps its old target.
  if (SUCCEEDED(result)) position_.Seek(target);
  if (SUCCEEDED(result) && stop_mode) position_.SetStop(*stop);
  if (running) {
    // Runs again even if the seek failed, and the seek's error takes precedence over one from Run.
    const HRESULT ran = Run();
    if (SUCCEEDED(result)) result = ran;
  }
  return result;
}

HRESULT FilterGraph::SeekStreams(REFERENCE_TIME target, LONGLONG* stop) {
  scoped_refptr<IMediaSeeking> seeker = Seeker();
  if (!seeker) return E_NOTIMPL;
  const HRESULT result =
      seeker->SetPositions(&target, AM_SEEKING_AbsolutePositioning, stop,
                           stop ? AM_SEEKING_AbsolutePositioning : AM_SEEKING_NoPositioning);
  // Remembered only on success, so Pause can tell that the splitter is still elsewhere.
  if (SUCCEEDED(result)) splitter_target_ = target;
  return result;
}

}  // namespace

HRESULT CreateFilterGraph(IUnknown* outer, REFIID iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  if (outer) return CLASS_E_NOAGGREGATION;
  // The temporary reference ends with this statement, so if the interface is unknown the new graph
  // is destroyed at once and *out stays null.
  return zenmo::Make<FilterGraph>()->QueryInterface(iid, out);
}
