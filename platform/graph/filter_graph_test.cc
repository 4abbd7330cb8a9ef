/*
 * Runs a graph made by CoCreateInstance with a test source, a pass-through filter and a renderer,
 * and checks what the host and the filters see of it. The last two note each state change in a
 * shared log before they act on it. A test mostly calls Build, changes the state through
 * `control`, then compares the log or reads the events. `control` and `events` are null until
 * Build has run.
 */
#include "platform/graph/filter_graph.h"

#include <gtest/gtest.h>

#include "platform/graph/base_reference_clock.h"
#include "platform/graph/base_renderer.h"
#include "platform/graph/testing/test_source.h"
#include "platform/graph/trans_in_place_filter.h"

namespace {

using namespace base_classes_port;

// What the filters of a graph have been told, in order.
struct Log {
  void Note(const std::string& what) {
    std::lock_guard hold(mutex);
    lines.push_back(what);
  }
  std::vector<std::string> Take() {
    std::lock_guard hold(mutex);
    return std::exchange(lines, {});
  }
  std::mutex mutex;
  std::vector<std::string> lines;
};

class Middle : public TransInPlaceFilter {
 public:
  explicit Middle(Log* log) : TransInPlaceFilter("", nullptr, GUID_NULL, nullptr), log_(log) {}
  HRESULT CheckInputType(const MediaType*) override { return S_OK; }
  HRESULT Transform(IMediaSample*) override { return S_OK; }
  HRESULT Pause() override { return log_->Note("middle pause"), TransInPlaceFilter::Pause(); }
  HRESULT Stop() override { return log_->Note("middle stop"), TransInPlaceFilter::Stop(); }
  HRESULT Run(REFERENCE_TIME time) override {
    start = time;
    return log_->Note("middle run"), TransInPlaceFilter::Run(time);
  }
  REFERENCE_TIME start = 0;

 private:
  Log* const log_;
};

class Renderer : public BaseRenderer {
 public:
  explicit Renderer(Log* log) : BaseRenderer(GUID_NULL, "", nullptr, nullptr), log_(log) {}
  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override {
    // A separate object answers for the clock, and only once a test has set it; until then the
    // base class decides.
    if (clock && iid == IReferenceClock::kIid) return clock->QueryInterface(iid, out);
    return BaseRenderer::NonDelegatingQueryInterface(iid, out);
  }
  HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
  HRESULT DoRenderSample(IMediaSample* sample) override {
    REFERENCE_TIME now, start, end;
    StreamTime(&now);
    sample->GetTime(&start, &end);
    // A sample shown before its time leaves an extra line, which fails a test that compares the
    // whole log after playing.
    if (now < start) log_->Note("too early");
    ++rendered;
    return S_OK;
  }
  HRESULT Pause() override { return log_->Note("renderer pause"), BaseRenderer::Pause(); }
  HRESULT Stop() override { return log_->Note("renderer stop"), BaseRenderer::Stop(); }
  HRESULT Run(REFERENCE_TIME time) override {
    start = time;
    log_->Note("renderer run");
    // A filter may ask the graph in the middle of its own Run.
    FilterInfo info;
    QueryFilterInfo(&info);
    LONGLONG stop = 0;
    // This goes back into the graph on the same thread: if the graph held a non-recursive lock
    // here that GetPositions needs, the test would hang.
    if (info.graph) zenmo::Query<IMediaSeeking>(info.graph)->GetPositions(nullptr, &stop);
    return FAILED(run_result) ? run_result.load() : BaseRenderer::Run(time);
  }

  scoped_refptr<IReferenceClock> clock;
  std::atomic<HRESULT> run_result{S_OK};
  std::atomic<int> rendered{0};
  REFERENCE_TIME start = 0;

 private:
  Log* const log_;
};

class FilterGraphTest : public testing::Test {
 protected:
  FilterGraphTest() {
    EXPECT_EQ(S_OK, CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid,
                                     graph.ReceiveVoid()));
  }
  // Added so that neither order of the state changes is the order of adding.
  void Build(int64_t frames) {
    // Each sample holds a hundredth of kRate frames, so kRate / 10 frames make 10 samples.
    source = zenmo::Make<TestSource>(frames, TestSource::kRate / 100);
    graph->AddFilter(middle.get(), L"Middle");
    graph->AddFilter(source.get(), L"Source");
    graph->AddFilter(renderer.get(), L"Renderer");
    EXPECT_EQ(S_OK, graph->ConnectDirect(source->GetPin(0), middle->GetPin(0), nullptr));
    EXPECT_EQ(S_OK, graph->ConnectDirect(middle->GetPin(1), renderer->GetPin(0), nullptr));
    control = zenmo::Query<IMediaControl>(graph);
    events = zenmo::Query<IMediaEventEx>(graph);
  }
  // 0 when there is none.
  LONG NextEvent() {
    LONG code = 0;
    intptr_t param1, param2;
    // GraphEvents::Get leaves its outputs alone when nothing waits, so `code` keeps its 0.
    events->GetEvent(&code, &param1, &param2);
    return code;
  }

  using Lines = std::vector<std::string>;
  // Stands before the graph and the filters because members are destroyed in reverse order: a
  // filter that is stopped when the graph goes can still write here.
  Log log;
  scoped_refptr<IFilterGraph> graph;
  scoped_refptr<TestSource> source;
  scoped_refptr<Middle> middle = zenmo::Make<Middle>(&log);
  scoped_refptr<Renderer> renderer = zenmo::Make<Renderer>(&log);
  scoped_refptr<IMediaControl> control;
  scoped_refptr<IMediaEventEx> events;
};

TEST_F(FilterGraphTest, NamesFiltersAndKeepsTheirOrder) {
  auto first = zenmo::Make<Middle>(&log), second = zenmo::Make<Middle>(&log);
  EXPECT_EQ(S_OK, graph->AddFilter(first.get(), L"Decoder"));
  // A taken name is no failure: the filter joins under another name, and the lookup below still
  // finds the first one.
  EXPECT_EQ(VFW_S_DUPLICATE_NAME, graph->AddFilter(second.get(), L"Decoder"));
  FilterInfo info;
  second->QueryFilterInfo(&info);
  EXPECT_NE(L"Decoder", info.name);
  EXPECT_EQ(graph, info.graph);
  scoped_refptr<IBaseFilter> found;
  EXPECT_EQ(S_OK, graph->FindFilterByName(L"Decoder", found.Receive()));
  EXPECT_EQ(first, found);
  scoped_refptr<IEnumFilters> filters;
  graph->EnumFilters(filters.Receive());
  IBaseFilter* both[3];
  ULONG count = 0;
  EXPECT_EQ(S_FALSE, filters->Next(3, both, &count));
  ASSERT_EQ(2u, count);
  EXPECT_EQ(first.get(), both[0]);
  both[0]->Release();
  both[1]->Release();

  EXPECT_EQ(S_OK, graph->RemoveFilter(first.get()));
  EXPECT_EQ(VFW_E_NOT_FOUND, graph->FindFilterByName(L"Decoder", found.Receive()));
  EXPECT_EQ(VFW_E_NOT_FOUND, graph->RemoveFilter(first.get()));
  EXPECT_EQ(VFW_E_NOT_IN_GRAPH, first->NotifyEvent(EC_USERABORT, 0, 0));
}

TEST_F(FilterGraphTest, ChangesStateFromTheRendererUp) {
  Build(TestSource::kRate);
  EXPECT_EQ(S_OK, control->Run());
  // Each filter is ready before the one above it can send to it. Run on a stopped graph pauses all
  // filters first, then runs them in the same order.
  EXPECT_EQ((Lines{"renderer pause", "middle pause", "renderer run", "middle run"}), log.Take());
  // With one common start, stream time 0 is the same moment for both.
  EXPECT_EQ(renderer->start, middle->start);
  EXPECT_EQ(VFW_E_NOT_STOPPED, graph->RemoveFilter(renderer.get()));
  control->Stop();
  EXPECT_EQ((Lines{"renderer stop", "middle stop"}), log.Take());
}

TEST_F(FilterGraphTest, ReleasedWhileRunningItStopsAndLetsGoOfThePins) {
  Build(TestSource::kRate);
  control->Run();
  // All three pointers hold the graph, so it goes only with the last of them.
  control = nullptr;
  events = nullptr;
  graph = nullptr;
  EXPECT_TRUE(source->IsStopped());
  EXPECT_FALSE(source->GetPin(0)->IsConnected());
  EXPECT_FALSE(renderer->GetPin(0)->IsConnected());
  FilterInfo info;
  // Filters take no reference to their graph, so one that went without telling them would leave a
  // dangling pointer here.
  source->QueryFilterInfo(&info);
  EXPECT_EQ(nullptr, info.graph);
}

TEST_F(FilterGraphTest, ItsClockIsTheFirstFiltersThatHasOne) {
  Build(TestSource::kRate);
  auto own = zenmo::Make<BaseReferenceClock>("Renderer's", nullptr, nullptr);
  // Set after the renderer has joined, so a graph that looked for a clock only in AddFilter would
  // miss it.
  renderer->clock = own;
  control->Pause();
  scoped_refptr<IReferenceClock> clock;
  for (IMediaFilter* filter :
       {static_cast<IMediaFilter*>(source.get()), static_cast<IMediaFilter*>(middle.get()),
        zenmo::Query<IMediaFilter>(graph).get()}) {
    EXPECT_EQ(S_OK, filter->GetSyncSource(clock.Receive()));
    EXPECT_EQ(own.get(), clock.get());
  }
}

TEST_F(FilterGraphTest, ARendererHoldsTheFirstSampleUntilItsTime) {
  Build(TestSource::kRate / 10);
  base::WaitableEvent has_event(false, false);
  events->SetNotify([&] { has_event.Signal(); });
  EXPECT_EQ(S_OK, control->Pause());
  // Time for the first sample to arrive; the count must still be 0, since a paused renderer holds
  // it.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  EXPECT_EQ(0, renderer->rendered);
  log.Take();
  control->Run();
  has_event.Wait();
  EXPECT_EQ(EC_COMPLETE, NextEvent());
  EXPECT_EQ(0, NextEvent());
  EXPECT_EQ(10, renderer->rendered);
  EXPECT_EQ((Lines{"renderer run", "middle run"}), log.Take());
  // The closure refers to `has_event` on this stack frame, so it has to go before the test
  // returns.
  events->SetNotify(nullptr);
}

TEST_F(FilterGraphTest, TellsOfTheEndWhenAllRenderersHaveFinished) {
  Build(TestSource::kRate / 100);
  // The first stream is a single sample and ends before this one; its end alone must not reach the
  // host.
  auto second_source = zenmo::Make<TestSource>(TestSource::kRate / 10);
  auto second_renderer = zenmo::Make<Renderer>(&log);
  graph->AddFilter(second_source.get(), L"Second source");
  graph->AddFilter(second_renderer.get(), L"Second renderer");
  graph->ConnectDirect(second_source->GetPin(0), second_renderer->GetPin(0), nullptr);
  base::WaitableEvent has_event(false, false);
  events->SetNotify([&] { has_event.Signal(); });
  control->Run();
  has_event.Wait();
  EXPECT_EQ(EC_COMPLETE, NextEvent());
  EXPECT_GE(second_renderer->rendered, 2);
  events->SetNotify(nullptr);
}

TEST_F(FilterGraphTest, TellsOfAnAbortOnceUntilARunHasWorked) {
  Build(TestSource::kRate);
  control->Run();
  renderer->NotifyEvent(EC_ERRORABORT, E_FAIL, 0);
  // Another code, but it counts as the same abort and is dropped.
  renderer->NotifyEvent(EC_SNDDEV_OUT_ERROR, 9, E_FAIL);
  EXPECT_EQ(EC_ERRORABORT, NextEvent());
  EXPECT_EQ(0, NextEvent());

  control->Stop();
  renderer->run_result = E_FAIL;
  EXPECT_EQ(E_FAIL, control->Run());
  // The failed Run has not cleared abort_reported_, so this one is dropped too; the Run that works
  // below clears it.
  renderer->NotifyEvent(EC_ERRORABORT, E_FAIL, 0);
  EXPECT_EQ(0, NextEvent());

  renderer->run_result = S_OK;
  EXPECT_EQ(S_OK, control->Run());
  renderer->NotifyEvent(EC_ERRORABORT, E_FAIL, 0);
  EXPECT_EQ(EC_ERRORABORT, NextEvent());
}

}  // namespace
