// How two pins come together, and what transform filters do with samples.
#include <gtest/gtest.h>

#include "platform/graph/rendered_input_pin.h"
#include "platform/graph/testing/test_source.h"
#include "platform/graph/trans_in_place_filter.h"

namespace base_classes_port {
namespace {

using Steps = std::vector<std::string>;

// Notes the steps of a connection; one of them may fail.
template <class Base>
class StepPin : public Base {
 public:
  // Pins are members of the filter, so filter_lock() is read while the filter's constructor still
  // runs; this works because the BaseFilter part is built before them.
  StepPin(BaseFilter* filter, const std::string& side, Steps* steps, std::string* failing)
      : Base("Step pin", filter, filter->filter_lock(), nullptr, L""),
        side_(side),
        steps_(steps),
        failing_(failing) {}

  HRESULT CheckConnect(IPin* partner) override {
    return Note("CheckConnect", Base::CheckConnect(partner));
  }
  HRESULT CheckMediaType(const MediaType*) override { return Note("CheckMediaType", S_OK); }
  HRESULT SetMediaType(const MediaType* type) override {
    return Note("SetMediaType", Base::SetMediaType(type));
  }
  HRESULT CompleteConnect(IPin* partner) override {
    return Note("CompleteConnect", Base::CompleteConnect(partner));
  }
  HRESULT BreakConnect() override { return Note("BreakConnect", Base::BreakConnect()); }

 private:
  // Where a step has a Base call, it has already run when its result arrives here, so a step
  // chosen to fail has done its real work and only its answer turns into E_FAIL. Both pins of a
  // connection write to one list, which makes the order between the two sides visible.
  HRESULT Note(const char* step, HRESULT result) {
    steps_->push_back(side_ + step);
    return steps_->back() == *failing_ ? E_FAIL : result;
  }

  const std::string side_;
  Steps* const steps_;
  std::string* const failing_;
};

class StepOutputPin : public StepPin<BaseOutputPin> {
 public:
  using StepPin::StepPin;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override {
    // One buffer of one byte is enough to let a connection complete; Chain asks for larger ones
    // afterwards.
    requested->count = requested->size = 1;
    AllocatorProperties actual;
    return allocator->SetProperties(requested, &actual);
  }
};

class StepFilter : public BaseFilter {
 public:
  StepFilter(Steps* steps, std::string* failing)
      : BaseFilter("Steps", nullptr, &lock_, GUID_NULL, nullptr),
        output(this, "out.", steps, failing),
        input(this, "in.", steps, failing) {}
  int GetPinCount() override { return 2; }
  BasePin* GetPin(int index) override {
    // The cast gives the branches a common type, as the two pin classes are unrelated below
    // BasePin. Any index but 0 and 1 gives null.
    return index == 0 ? static_cast<BasePin*>(&output) : index == 1 ? &input : nullptr;
  }

 private:
  // Declared ahead of the pins, so that it is built before them and destroyed after them; they
  // work with its address.
  base::Lock lock_;

 public:
  StepOutputPin output;
  StepPin<BaseInputPin> input;
};

TEST(Connection, GoesThroughItsStepsInOrderAndUndoesThem) {
  const Steps all = {"out.CheckConnect",   "out.CheckMediaType", "out.SetMediaType",
                     "in.CheckConnect",    "in.CheckMediaType",  "in.SetMediaType",
                     "in.CompleteConnect", "out.CompleteConnect"};
  MediaType type = TestSource::Type();
  // One round for each of the eight steps, and a ninth, with failing == 8, for the connection that
  // succeeds.
  for (size_t failing = 0; failing <= all.size(); ++failing) {
    std::string failing_step = failing < all.size() ? all[failing] : "";
    SCOPED_TRACE("fails: " + failing_step);
    Steps steps;
    auto above = zenmo::Make<StepFilter>(&steps, &failing_step);
    auto below = zenmo::Make<StepFilter>(&steps, &failing_step);
    const HRESULT result = above->output.Connect(&below->input, &type);
    // The failing step is noted too, hence the + 1. With failing == 4 the list holds five steps,
    // up to in.CheckMediaType, and then in.BreakConnect and out.BreakConnect. The last round is
    // capped at eight.
    Steps expected(all.begin(), all.begin() + std::min(failing + 1, all.size()));
    if (failing < all.size()) {
      EXPECT_TRUE(FAILED(result));
      // Steps 0 to 2 concern the output alone, so the input has nothing to undo. From step 3 on
      // the input was asked, and it breaks before the output does.
      if (failing >= 3) expected.push_back("in.BreakConnect");
      expected.push_back("out.BreakConnect");
      EXPECT_FALSE(above->output.IsConnected());
      EXPECT_FALSE(below->input.IsConnected());
    } else {
      EXPECT_EQ(S_OK, result);
      EXPECT_EQ(VFW_E_ALREADY_CONNECTED, above->output.Connect(&below->input, &type));
      // A pin refuses to disconnect until its filter is stopped. Disconnect works on one side
      // only: S_FALSE says that this side had no connection left, while the output above still
      // needs a call of its own.
      below->Pause();
      EXPECT_EQ(VFW_E_NOT_STOPPED, below->input.Disconnect());
      below->Stop();
      EXPECT_EQ(S_OK, below->input.Disconnect());
      EXPECT_EQ(S_FALSE, below->input.Disconnect());
      above->output.Disconnect();
      // The disconnects have added steps of their own; cutting the list back to eight leaves those
      // of the connection for the comparison.
      steps.resize(all.size());
    }
    EXPECT_EQ(expected, steps);
  }
}

TEST(Connection, PinsKeepTheirFilterAndEnumeratorsGrowStale) {
  Steps steps;
  std::string none;
  auto filter = zenmo::Make<StepFilter>(&steps, &none);
  scoped_refptr<IEnumPins> pins;
  ASSERT_EQ(S_OK, filter->EnumPins(pins.Receive()));
  // Next puts counted references into this raw array, so the test has to release both pins itself.
  IPin* both[2];
  ULONG fetched = 0;
  ASSERT_EQ(S_OK, pins->Next(2, both, &fetched));
  IPin* more = nullptr;
  EXPECT_EQ(S_FALSE, pins->Next(1, &more, &fetched));
  EXPECT_EQ(0u, fetched);
  // A change of the pin version makes the enumerator useless until Reset brings it up to date.
  filter->IncrementPinVersion();
  EXPECT_EQ(VFW_E_ENUM_OUT_OF_SYNC, pins->Next(1, &more, nullptr));
  EXPECT_EQ(S_OK, pins->Reset());
  // With the enumerator and the test's own reference gone, the two pins alone keep the filter
  // alive, and QueryPinInfo must still reach it.
  pins = nullptr;
  filter = nullptr;
  PinInfo info;
  EXPECT_EQ(S_OK, both[1]->QueryPinInfo(&info));
  EXPECT_EQ(L"", info.name);
  info = {};
  both[0]->Release();
  both[1]->Release();
}

// ---- Transform filters

struct Received {
  // Kept for its address only, which the tests compare with what Send returned to see whether a
  // sample was copied. The buffer may be filled again later, hence the separate copy in bytes.
  BYTE* data;
  std::vector<BYTE> bytes;
  DWORD stream_id;
  bool discontinuity;
};

class Sink : public BaseFilter {
 public:
  Sink() : BaseFilter("Sink", nullptr, &lock_, GUID_NULL, nullptr) {}
  int GetPinCount() override { return 1; }
  BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }

  std::vector<Received> received;

 private:
  class Pin : public RenderedInputPin {
   public:
    explicit Pin(Sink* sink) : RenderedInputPin(sink, &sink->lock_, nullptr), sink_(sink) {}
    HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
    HRESULT Receive(IMediaSample* sample) override {
      // The base pin decides first. A sample that it refuses, as during a flush, is not recorded,
      // and its answer goes back to the sender unchanged.
      const HRESULT result = RenderedInputPin::Receive(sample);
      if (result != S_OK) return result;
      BYTE* data;
      sample->GetPointer(&data);
      sink_->received.push_back({data,
                                 {data, data + sample->GetActualDataLength()},
                                 sample->GetStreamId(),
                                 sample->IsDiscontinuity() == S_OK});
      return S_OK;
    }

   private:
    Sink* const sink_;
  };
  base::Lock lock_;
  // Comes last, because its constructor takes the address of lock_ and the pin writes to received.
  Pin pin_{this};
};

// Adds 1 to the first byte; drops samples that begin with 0.
class InPlace : public TransInPlaceFilter {
 public:
  explicit InPlace(bool modifies)
      : TransInPlaceFilter("In place", nullptr, GUID_NULL, nullptr, modifies) {}
  HRESULT CheckInputType(const MediaType*) override { return S_OK; }
  HRESULT Transform(IMediaSample* sample) override {
    BYTE* data;
    sample->GetPointer(&data);
    // The comparison sees the old value, but the byte in the buffer grows either way: 7 becomes 8
    // with S_OK, 0 becomes 1 with S_FALSE, which asks the base class to drop the sample.
    return (*data)++ == 0 ? S_FALSE : S_OK;
  }
};

class Copying : public TransformFilter {
 public:
  Copying() : TransformFilter("Copying", nullptr, GUID_NULL) {}
  HRESULT CheckInputType(const MediaType*) override { return S_OK; }
  HRESULT CheckTransform(const MediaType*, const MediaType*) override { return S_OK; }
  HRESULT GetMediaType(int position, MediaType* out) override {
    // The output offers just the type that the input was connected with, so the input has to be
    // connected first, as Chain does.
    return position == 0 ? input()->ConnectionMediaType(out) : VFW_S_NO_MORE_ITEMS;
  }
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override {
    requested->count = 1;
    requested->size = 16;
    AllocatorProperties actual;
    return allocator->SetProperties(requested, &actual);
  }
  HRESULT Transform(IMediaSample* in, IMediaSample* out) override {
    BYTE *from, *to;
    in->GetPointer(&from);
    out->GetPointer(&to);
    to[0] = from[0] + 1;
    out->SetActualDataLength(1);
    // The input buffer was only read, so this still tests the byte as it was sent, although the
    // output has been written by now.
    return from[0] == 0 ? S_FALSE : S_OK;
  }
};

// Stands in for the graph in Chain: JoinFilterGraph takes an IFilterGraph, and events arrive
// through IMediaEventSink. The test reads them from codes.
class EventSink : public zenmo::Implements<IFilterGraph, IMediaEventSink> {
 public:
  HRESULT AddFilter(IBaseFilter*, const wchar_t*) override { return E_NOTIMPL; }
  HRESULT RemoveFilter(IBaseFilter*) override { return E_NOTIMPL; }
  HRESULT EnumFilters(IEnumFilters**) override { return E_NOTIMPL; }
  HRESULT FindFilterByName(const wchar_t*, IBaseFilter**) override { return E_NOTIMPL; }
  HRESULT ConnectDirect(IPin*, IPin*, const MediaType*) override { return E_NOTIMPL; }
  HRESULT Notify(LONG code, intptr_t, intptr_t) override {
    codes.push_back(code);
    return S_OK;
  }
  std::vector<LONG> codes;
};

// A filter between a pin that the test sends through and a sink.
class Chain {
 public:
  // The filter above only lends its output pin for the connection. Samples don't come from it:
  // Send hands them straight to the input pin of the transform filter.
  Chain(scoped_refptr<TransformFilter> filter, bool read_only = false)
      : transform(std::move(filter)), above(zenmo::Make<StepFilter>(&steps, &none)) {
    MediaType type = TestSource::Type();
    EXPECT_EQ(S_OK, above->output.Connect(transform->GetPin(0), &type));
    input = zenmo::Query<IMemInputPin>(transform->GetPin(0));
    input->GetAllocator(allocator.Receive());
    // An allocator takes new properties only while it is decommitted. They replace the single byte
    // that StepOutputPin settled on with two buffers of 16 bytes.
    allocator->Decommit();
    const AllocatorProperties wanted{2, 16, 1, 0};
    AllocatorProperties actual;
    EXPECT_EQ(S_OK, allocator->SetProperties(&wanted, &actual));
    input->NotifyAllocator(allocator.get(), read_only);
    EXPECT_EQ(S_OK, transform->GetPin(1)->Connect(sink->GetPin(0), nullptr));
    transform->JoinFilterGraph(graph.get(), L"");
    Pause();
    allocator->Commit();
  }
  ~Chain() {
    transform->Stop();
    transform->JoinFilterGraph(nullptr, L"");
    for (BasePin* pin :
         {above->GetPin(0), transform->GetPin(0), transform->GetPin(1), sink->GetPin(0)}) {
      pin->Disconnect();
    }
  }

  void Pause() {
    // The receiver goes first, so that it is ready before anything can reach it.
    sink->Pause();
    transform->Pause();
  }
  // The address of the data that was sent.
  BYTE* Send(BYTE first, DWORD stream_id = AM_STREAM_MEDIA) {
    scoped_refptr<IMediaSample> sample;
    EXPECT_EQ(S_OK, allocator->GetBuffer(sample.Receive()));
    BYTE* data;
    sample->GetPointer(&data);
    *data = first;
    sample->SetActualDataLength(1);
    sample->SetStreamId(stream_id);
    result = input->Receive(sample.get());
    // The sample is released on return and its buffer may be used again, so callers compare this
    // address and never read through it.
    return data;
  }

  // steps and none precede above, which holds their addresses for as long as it lives.
  Steps steps;
  std::string none;
  scoped_refptr<TransformFilter> transform;
  scoped_refptr<StepFilter> above;
  scoped_refptr<Sink> sink = zenmo::Make<Sink>();
  scoped_refptr<EventSink> graph = zenmo::Make<EventSink>();
  scoped_refptr<IMemInputPin> input;
  scoped_refptr<IMemAllocator> allocator;
  HRESULT result = S_OK;
};

// The sink gets 7 as 8 and, later, 8 as 9; the three zeros between them never arrive. The sender
// sees S_OK for a dropped sample, since any other answer would tell it to stop sending.
TEST(TransformFilter, DropsSamplesAndTellsSoOnceInARun) {
  Chain chain(zenmo::Make<Copying>());
  chain.Send(7);
  for (int i = 0; i < 3; ++i) {
    chain.Send(0);
    EXPECT_EQ(S_OK, chain.result);
  }
  chain.Send(8);
  EXPECT_EQ((std::vector<LONG>{EC_QUALITY_CHANGE}), chain.graph->codes);
  ASSERT_EQ(2u, chain.sink->received.size());
  EXPECT_EQ(std::vector<BYTE>{8}, chain.sink->received[0].bytes);
  EXPECT_FALSE(chain.sink->received[0].discontinuity);
  // Something is missing before this one.
  EXPECT_TRUE(chain.sink->received[1].discontinuity);
  // Pausing again begins a new run even without a Stop between, so the next drop is reported once
  // more and makes two codes.
  chain.Pause();
  chain.Send(0);
  EXPECT_EQ(2u, chain.graph->codes.size());
}

TEST(TransformFilter, PassesOnWhatIsNoMediaAndRefusesWhileStoppedOrFlushing) {
  Chain chain(zenmo::Make<Copying>());
  // A media sample that begins with 0 would be dropped. This one arrives, and at the address it
  // was sent from, so it went past Transform without a copy.
  BYTE* sent = chain.Send(0, 5);
  ASSERT_EQ(1u, chain.sink->received.size());
  EXPECT_EQ(sent, chain.sink->received[0].data);
  EXPECT_EQ(5u, chain.sink->received[0].stream_id);
  chain.transform->GetPin(0)->BeginFlush();
  chain.Send(7);
  EXPECT_EQ(S_FALSE, chain.result);
  chain.transform->GetPin(0)->EndFlush();
  chain.Send(7);
  EXPECT_EQ(S_OK, chain.result);
  chain.transform->Stop();
  // Send needs a committed allocator for GetBuffer, so that the refusal tested here is the one
  // from Receive.
  chain.allocator->Commit();
  chain.Send(7);
  EXPECT_EQ(VFW_E_WRONG_STATE, chain.result);
}

TEST(TransInPlaceFilter, CopiesOnlyWhatItMayNotChange) {
  const struct {
    const char* what;
    bool modifies;
    bool read_only;
    bool copies;
  } cases[] = {
      {"changes what it may", true, false, false},
      {"changes what it may not", true, true, true},
      {"only looks", false, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Chain chain(zenmo::Make<InPlace>(c.modifies), c.read_only);
    BYTE* sent = chain.Send(7);
    EXPECT_EQ(S_OK, chain.result);
    ASSERT_EQ(1u, chain.sink->received.size());
    EXPECT_EQ(c.copies, chain.sink->received[0].data != sent);
    // InPlace adds 1 whatever `modifies` says, so an 8 shows in each case that Transform ran on
    // the data that was delivered.
    EXPECT_EQ(std::vector<BYTE>{8}, chain.sink->received[0].bytes);
  }
}

}  // namespace
}  // namespace base_classes_port
