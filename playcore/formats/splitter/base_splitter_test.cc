/*
 * Runs the splitter in a filter graph between a container that makes up its packets and a sink
 * that records what arrives. FakeSplitter supplies the container and one sound pin for each
 * stream; the fixture builds the graph and connects sinks to the pins a test wants to watch. The
 * sink can hold a sample, keep a buffer or delay the end of a flush, which brings the threads into
 * a known state without sleeping. Tests wait on the sink's condition variable or on counters of
 * the fakes, so a broken splitter may show as a test that hangs.
 */
#include "playcore/formats/splitter/base_splitter.h"

#include <gtest/gtest.h>

#include "platform/graph/base_reference_clock.h"
#include "platform/graph/media_time.h"
#include "platform/graph/rendered_input_pin.h"
#include "platform/graph/sound_led_clock.h"
#include "platform/win32/com.h"
#include "playcore/formats/splitter/audio_track.h"
#include "playcore/sources/media_source.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

constexpr int64_t kPacket = kUnitsPerSecond / 10;

// Streams of packets of 0.1 s, one after the other.
class FakeContainer : public MediaContainer {
 public:
  FakeContainer(std::vector<int32_t> streams, int64_t length)
      : MediaContainer(nullptr), streams_(std::move(streams)), length_(length) {
    // A length of 3.1 s is told as 3 s, so a reader that trusts the duration would miss the last
    // packet.
    duration =
        length / kUnitsPerSecond * kUnitsPerSecond;  // whole seconds, as some formats tell it
  }

  bool Open() override { return !streams_.empty(); }
  bool GetTracks(std::vector<scoped_refptr<Track>>&) override { return true; }
  bool Prepare() override { return false; }
  bool Seek(int64_t target, int64_t* actual) override {
    // Goes back to the start of the packet that holds the target. A target of 2 s and one unit
    // lands on 2 s, and the first sample then starts at -1.
    time_ = target / kPacket * kPacket;
    if (actual) *actual = time_;
    return true;
  }
  std::string GetFormatName() override { return "FAKE"; }
  bool ReadPacket(PacketList& packets) override {
    // Success without a packet is how the end is told.
    if (time_ >= length_) return true;
    // Thrown before `reads` grows, so another attempt fails again. The default of -1 matches no
    // count.
    if (reads == memory_ends_at) throw std::bad_alloc();
    const int size = reads < small_packets ? 100 : packet_size;
    for (int32_t stream : streams_) {
      // From first_length on only the other streams get packets, while time goes on for all.
      if (stream == streams_[0] && time_ >= first_length) continue;
      packets.push_back(
          new MediaPacket(stream, nullptr, size, time_, time_ + kPacket, true, false, true));
      // With a first_length of one packet, the packet at 0 is already the last, as 0 + kPacket
      // reaches it. Without knows_end the splitter can find the end only by reading on.
      packets.back()->is_last =
          knows_end && stream == streams_[0] && time_ + kPacket >= first_length;
    }
    // If time stands, length_ is never reached and the packets do not run out.
    if (!time_stands) time_ += kPacket;
    ++reads;
    return true;
  }

  std::atomic<int> reads{0};
  int packet_size = 100;
  int small_packets = 0;  // before those of that size
  int memory_ends_at = -1;
  bool time_stands = false;
  int64_t first_length = INT64_MAX;  // of the first stream
  bool knows_end = false;            // of that one

 private:
  const std::vector<int32_t> streams_;
  const int64_t length_;
  int64_t time_ = 0;
};

class FakeSplitter : public BaseSplitter {
 public:
  FakeSplitter(std::vector<int32_t> streams, int64_t length)
      : BaseSplitter("FakeSplitter", nullptr, GUID_NULL, nullptr),
        streams_(std::move(streams)),
        length_(length) {}

  // The cast holds because CreateContainer makes nothing else. Tests call this after Build, when
  // the connection has brought the container into being.
  FakeContainer* fake() { return static_cast<FakeContainer*>(container()); }

  std::atomic<int> idle{0};  // how often it had nothing to do

 protected:
  // Tests wait for this count to rise to learn that the reading ahead has come to rest.
  void OnDemuxIdle(base::CancellationFlag*) override { ++idle; }
  std::unique_ptr<MediaContainer> CreateContainer() override {
    return std::make_unique<FakeContainer>(streams_, length_);
  }
  // The format is consistent in itself: 8000 samples of 2 channels at 8 bits are 16,000 bytes a
  // second. TellsTheFormatOfItsSound relies on these numbers.
  HRESULT CreateOutputPins() override {
    for (int32_t stream : streams_) {
      scoped_refptr<AudioTrack> track = new AudioTrack(stream);
      track->format_tag = 1;
      track->channels = 2;
      track->sample_rate = 8000;
      track->bits_per_sample = 8;
      track->average_bytes_per_second = 16000;
      track->BuildMediaType();
      AddOutputPin(std::make_unique<BaseSplitterOutputPin>(track->media_types, "FakePin", this,
                                                           lock(), stream, nullptr));
    }
    return S_OK;
  }

 private:
  const std::vector<int32_t> streams_;
  const int64_t length_;
};

struct Sample {
  int64_t start;
  bool discontinuity;
  LONG buffer_size;
};

// Takes all samples, or holds the one that has come to `hold_at`.
class Sink : public base_classes_port::BaseFilter {
 public:
  Sink() : BaseFilter("sink", nullptr, &lock_, GUID_NULL, nullptr), pin_(this) {}
  int GetPinCount() override { return 1; }
  base_classes_port::BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }
  HRESULT Stop() override {
    // Set before the base class stops, so that a sample held in Take is let go first.
    Change([this] { stopped_ = true; });
    return BaseFilter::Stop();
  }
  HRESULT Pause() override {
    Change([this] { stopped_ = false; });
    return BaseFilter::Pause();
  }

  // The samples of the last segment, once it is over.
  std::vector<Sample> WaitForEnd() {
    std::unique_lock hold(mutex_);
    // at_end_ is cleared by a flush and by nothing else, not even a new segment. After a seek this
    // waits for the new end only because the seek's flush has already come through.
    changed_.wait(hold, [this] { return at_end_; });
    return samples_;
  }
  void WaitForSample(int64_t start) {
    std::unique_lock hold(mutex_);
    // Starts count from the segment, not from the beginning of the stream. A held sample is
    // recorded before it waits, so this returns for it too.
    changed_.wait(hold, [&] { return !samples_.empty() && samples_.back().start >= start; });
  }
  void WaitForSegment(int64_t start) {
    std::unique_lock hold(mutex_);
    changed_.wait(hold, [&] { return segment_start_ == start; });
  }
  // No flush ends before so many have begun.
  void DelayEndOfFlush(int begun) {
    Change([&] { flushes_before_end_ = begun; });
  }
  void WaitForFlush() {
    std::unique_lock hold(mutex_);
    // Sees only a flush that is still open; DelayEndOfFlush keeps one open long enough.
    changed_.wait(hold, [&] { return flushing_; });
  }
  // Until a flush, as a filter does that queues its samples.
  void KeepFirstBuffer() {
    Change([&] { keeps_first_ = true; });
  }
  int flushes() {
    std::lock_guard hold(mutex_);
    return flushes_;
  }
  void HoldAt(int64_t start) {
    // A sample that starts at or after this time is recorded and then blocks the delivering
    // thread. Raising the limit wakes it, as Change notifies the waiters.
    Change([&] { hold_at_ = start; });
  }
  int64_t segment_start() {
    std::lock_guard hold(mutex_);
    return segment_start_;
  }

 private:
  class Pin : public base_classes_port::RenderedInputPin {
   public:
    explicit Pin(Sink* sink) : RenderedInputPin(sink, &sink->lock_, nullptr), sink_(sink) {}
    HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
    HRESULT Receive(IMediaSample* sample) override {
      const HRESULT result = RenderedInputPin::Receive(sample);
      // Only a plain S_OK goes on to Take; a refusal such as S_FALSE returns as it is and leaves
      // no record.
      return result == S_OK ? sink_->Take(sample) : result;
    }
    HRESULT EndOfStream() override {
      sink_->Change([this] { sink_->at_end_ = true; });
      return RenderedInputPin::EndOfStream();
    }
    HRESULT BeginFlush() override {
      // One change under the mutex: a held sample is let go, the kept buffer goes back to its
      // allocator, and the record starts afresh. A test therefore never sees half of a flush.
      sink_->Change([this] {
        sink_->flushing_ = true;
        ++sink_->flushes_;
        sink_->kept_ = nullptr;
        sink_->at_end_ = false;
        sink_->samples_.clear();
      });
      return RenderedInputPin::BeginFlush();
    }
    HRESULT EndFlush() override {
      std::unique_lock hold(sink_->mutex_);
      // Blocks the thread that ends the flush until enough flushes have begun. The default of 0 is
      // met at once.
      sink_->changed_.wait(hold, [&] { return sink_->flushes_ >= sink_->flushes_before_end_; });
      sink_->flushing_ = false;
      return RenderedInputPin::EndFlush();
    }
    HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME, double) override {
      // Cleared here as well as in the flush, so samples_ holds the current segment only.
      sink_->Change([&] { sink_->segment_start_ = start, sink_->samples_.clear(); });
      return S_OK;
    }

   private:
    Sink* const sink_;
  };

  HRESULT Take(IMediaSample* sample) {
    int64_t start, end;
    sample->GetTime(&start, &end);
    std::unique_lock hold(mutex_);
    // A flush may have begun after the base class accepted the sample; recording it now would put
    // it among those of the next segment.
    if (flushing_) return S_FALSE;
    // The exchange makes this happen once. The reference keeps the buffer out of the allocator,
    // which then cannot change its properties.
    if (std::exchange(keeps_first_, false)) kept_ = sample;
    samples_.push_back({start, sample->IsDiscontinuity() == S_OK, sample->GetSize()});
    changed_.notify_all();
    // The mutex is released while waiting, so tests and the flush can still change the state that
    // ends the wait.
    changed_.wait(hold, [&] { return start < hold_at_ || flushing_ || stopped_; });
    return S_OK;
  }
  template <class Action>
  void Change(Action change) {
    std::lock_guard hold(mutex_);
    change();
    changed_.notify_all();
  }

  base::Lock lock_;
  Pin pin_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<Sample> samples_;
  int64_t segment_start_ = -1;
  // By default no sample is held.
  int64_t hold_at_ = INT64_MAX;
  int flushes_ = 0;
  int flushes_before_end_ = 0;
  bool keeps_first_ = false;
  scoped_refptr<IMediaSample> kept_;
  bool at_end_ = false;
  bool flushing_ = false;
  bool stopped_ = true;
};

class SplitterTest : public testing::Test {
 protected:
  // The four bytes of the source only serve to make a connection, as FakeContainer reads none of
  // them. Called again within a test, this replaces the graph, source and splitter with new ones.
  void Build(std::vector<int32_t> streams, int64_t length) {
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
    control = zenmo::Query<IMediaControl>(graph);
    source = CreateMediaSourceFromStream(zenmo::Make<MemoryStream>("0123", 4).get());
    splitter = zenmo::Make<FakeSplitter>(std::move(streams), length);
    graph->AddFilter(source.get(), L"Source");
    graph->AddFilter(splitter.get(), L"Splitter");
    // The input pin is the last one, behind the outputs; before the connection there is no other.
    ASSERT_EQ(graph->ConnectDirect(source->GetPin(0), splitter->GetPin(splitter->GetPinCount() - 1),
                                   nullptr),
              S_OK);
  }
  scoped_refptr<Sink> Connect(int pin) {
    auto sink = zenmo::Make<Sink>();
    graph->AddFilter(sink.get(), L"Sink");
    EXPECT_EQ(graph->ConnectDirect(splitter->GetPin(pin), sink->GetPin(0), nullptr), S_OK);
    return sink;
  }
  void Seek(int64_t position) {
    splitter->SetPositions(&position, AM_SEEKING_AbsolutePositioning, nullptr, 0);
  }
  // Stopping also releases a sample that a sink still holds at the end of a test.
  ~SplitterTest() override { control->Stop(); }

  scoped_refptr<IFilterGraph> graph;
  scoped_refptr<IMediaControl> control;
  scoped_refptr<MediaSource> source;
  scoped_refptr<FakeSplitter> splitter;
};

// From `first` on, in steps of a packet.
void ExpectPackets(const std::vector<Sample>& samples, int64_t first, size_t count) {
  ASSERT_EQ(samples.size(), count);
  for (size_t i = 0; i < count; ++i) {
    ASSERT_EQ(samples[i].start, first + static_cast<int64_t>(i) * kPacket);
    ASSERT_EQ(samples[i].discontinuity, i == 0);
  }
}

// 8 s are 80 packets, and from 5 s on 30 remain. Starts are counted from the seek target, hence
// the 0 as first start after each seek to a packet boundary.
TEST_F(SplitterTest, DeliversFromTheSeekTargetOn) {
  Build({1}, 8 * kUnitsPerSecond);
  scoped_refptr<Sink> sink = Connect(0);
  control->Pause();
  ExpectPackets(sink->WaitForEnd(), 0, 80);

  // At the end, in mid-stream, twice in a row, and to where the reading is.
  Seek(5 * kUnitsPerSecond);
  ExpectPackets(sink->WaitForEnd(), 0, 30);
  EXPECT_EQ(sink->segment_start(), 5 * kUnitsPerSecond);
  sink->HoldAt(kUnitsPerSecond);
  Seek(0);
  // Now the sink blocks the delivery at 1 s, so the next seek meets a pin in the middle of its
  // work.
  sink->WaitForSample(kUnitsPerSecond);
  Seek(3 * kUnitsPerSecond);
  int64_t read = 0;
  splitter->GetPositions(&read, nullptr);
  sink->HoldAt(INT64_MAX);
  Seek(read);
  // The count depends on how far the reading had come: had it stood at 4 s, 40 packets would be
  // left.
  ExpectPackets(sink->WaitForEnd(), 0, (8 * kUnitsPerSecond - read) / kPacket);

  // While stopped only the last target counts.
  control->Stop();
  Seek(7 * kUnitsPerSecond);
  // The one unit tells the two targets apart from a plain 2 s: the packet at 2 s starts one unit
  // early, and 60 packets follow from there.
  Seek(2 * kUnitsPerSecond + 1);
  control->Pause();
  ExpectPackets(sink->WaitForEnd(), -1, 60);
}

// The two positions are set in separate calls, and the second must leave the first alone: 2 s to 3
// s are 10 packets.
TEST_F(SplitterTest, StopsAtTheStopPosition) {
  Build({1}, 8 * kUnitsPerSecond);
  scoped_refptr<Sink> sink = Connect(0);
  int64_t start = 2 * kUnitsPerSecond, stop = 3 * kUnitsPerSecond;
  splitter->SetPositions(&start, AM_SEEKING_AbsolutePositioning, nullptr, 0);
  splitter->SetPositions(nullptr, 0, &stop, AM_SEEKING_AbsolutePositioning);
  control->Pause();
  ExpectPackets(sink->WaitForEnd(), 0, 10);
}

// Stops come at every 7th step and pauses at every 3rd, so seeks meet the graph stopped, starting
// and running in changing order. The first sink blocks at 20 s while the second runs free.
// Afterwards both must deliver exactly the 50 packets from 55 s to 60 s.
TEST_F(SplitterTest, ComesThroughSeeksAndStopsAtAnyMoment) {
  Build({1, 2}, 60 * kUnitsPerSecond);
  scoped_refptr<Sink> first = Connect(0), second = Connect(1);
  first->HoldAt(20 * kUnitsPerSecond);
  for (int i = 0; i < 200; ++i) {
    if (i % 7 == 0) control->Stop();
    if (i % 3 == 0) control->Pause();
    Seek(i % 50 * kUnitsPerSecond);
  }
  first->HoldAt(INT64_MAX);
  control->Pause();
  Seek(55 * kUnitsPerSecond);
  ExpectPackets(first->WaitForEnd(), 0, 50);
  ExpectPackets(second->WaitForEnd(), 0, 50);
}

// A sink that takes nothing: how much is read ahead then?
TEST_F(SplitterTest, ReadsNoFurtherAheadThanItsBuffer) {
  const struct {
    const char* what;
    std::vector<int32_t> streams;
    int connected;
  } cases[] = {
      {"the usual stream", {1}, 0},
      {"a file that plays another one", {7}, 0},
      {"behind a stream that nobody plays", {1, 2}, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Build(c.streams, 600 * kUnitsPerSecond);
    scoped_refptr<Sink> sink = Connect(c.connected);
    sink->HoldAt(0);
    control->Pause();
    // From here on the first sample blocks the delivery, so what is still read is read ahead. In
    // the last case pin 0 has no partner, and its stream must not change the amount.
    sink->WaitForSample(0);
    while (splitter->idle < 3) std::this_thread::yield();
    EXPECT_NEAR(splitter->fake()->reads, 80, 3);  // twice the buffer of 4 s
    control->Stop();
  }
}

// Of a song with one picture, a decoder gives that when it hears that no more come.
TEST_F(SplitterTest, TellsTheEndOfAStreamWhileAnotherIsHeldFarBeforeIt) {
  Build({1, 2}, 600 * kUnitsPerSecond);
  scoped_refptr<Sink> first = Connect(0), second = Connect(1);
  splitter->fake()->first_length = 5 * kUnitsPerSecond;
  // Starting from 100 s, the first stream has no packet left at all, and its end must still
  // arrive.
  for (const int64_t from : {0, 100}) {
    second->HoldAt(0);
    Seek(from * kUnitsPerSecond);
    control->Pause();
    first->WaitForEnd();
    // To find that end the splitter has to read the whole container, which puts some 600 s or 500
    // s of the held stream into the buffer.
    EXPECT_GT(splitter->GetBufferedDuration(), 400 * kUnitsPerSecond);
    control->Stop();
  }
}

// The counterpart of the test before: is_last is set on the only packet of the first stream, so
// its end needs no search. The second run shows that this also works after a stop and a seek.
TEST_F(SplitterTest, TellsAKnownEndAtOnceAndReadsNoFurtherForIt) {
  Build({1, 2}, 600 * kUnitsPerSecond);
  scoped_refptr<Sink> first = Connect(0), second = Connect(1);
  splitter->fake()->first_length = kPacket;
  splitter->fake()->knows_end = true;
  for (int run = 0; run < 2; ++run) {
    second->HoldAt(0);
    Seek(0);
    control->Pause();
    EXPECT_EQ(first->WaitForEnd().size(), 1u);
    // Counting starts again after the end has arrived, so the amount below is measured once the
    // reading has come to rest.
    splitter->idle = 0;
    while (splitter->idle < 3) std::this_thread::yield();
    EXPECT_LT(splitter->GetBufferedDuration(), 10 * kUnitsPerSecond);
    second->HoldAt(INT64_MAX);
    // 600 s in packets of 0.1 s: the early end of one stream must cost the other nothing.
    EXPECT_EQ(second->WaitForEnd().size(), 6000u);
    control->Stop();
  }
}

// All packets lie at time 0, so a limit in seconds never takes effect. Large packets must be
// stopped by their bytes, here before 70 of 1 MiB, and tiny ones by their number, before 51,000.
TEST_F(SplitterTest, ReadsAheadWithinBoundsWhenDataLastsNoTime) {
  for (const auto& [size, most_reads] : {std::pair(1 << 20, 70), std::pair(1, 51'000)}) {
    Build({1}, 600 * kUnitsPerSecond);
    scoped_refptr<Sink> sink = Connect(0);
    splitter->fake()->packet_size = size;
    splitter->fake()->time_stands = true;
    sink->HoldAt(0);
    // The loop below also ends when the limit is reached, so a splitter without bounds fails the
    // check instead of filling the memory.
    control->Pause();
    while (splitter->idle < 2 && splitter->fake()->reads < most_reads) std::this_thread::yield();
    EXPECT_LT(splitter->fake()->reads, most_reads);
    control->Stop();
  }
}

// What counts is that WaitForEnd returns at all. Fewer samples than reads are accepted, since
// packets still queued when the memory ends may be lost. The two numbers put the failure early and
// later in the reading.
TEST_F(SplitterTest, AFailedAllocationEndsTheSong) {
  for (const int reads : {3, 30}) {
    Build({1}, 600 * kUnitsPerSecond);
    scoped_refptr<Sink> sink = Connect(0);
    splitter->fake()->memory_ends_at = reads;
    control->Pause();
    EXPECT_LE(std::ssize(sink->WaitForEnd()), reads);
    control->Stop();
  }
}

// One track ends at 1 s while the other is held there, so no sound moves any more. There is no
// check at the end: the test passes when the splitter reports itself blocked and the wait returns.
TEST_F(SplitterTest, FreesTheClockWhenASoundTrackHasEndedAndAnotherWaits) {
  class Clock : public zenmo::ImplementsOn<base_classes_port::BaseReferenceClock, ISoundLedClock> {
   public:
    Clock() : ImplementsOn("", nullptr, nullptr) {}
    void SetSplitterPrebuffering(bool) override {}
    void SetSplitterBlocked(bool blocked) override {
      if (blocked) freed.Signal();
    }
    base::WaitableEvent freed{true, false};
  };
  Build({1, 2}, 600 * kUnitsPerSecond);
  scoped_refptr<Sink> first = Connect(0), second = Connect(1);
  splitter->fake()->first_length = kUnitsPerSecond;
  second->HoldAt(kUnitsPerSecond);
  control->Pause();
  const auto clock = zenmo::Make<Clock>();
  // The clock arrives after the graph was paused, so the splitter must tell it of a state that may
  // already exist.
  splitter->SetSyncSource(clock.get());
  clock->freed.Wait();
}

TEST_F(SplitterTest, MakesRoomForALargePacket) {
  Build({1}, kUnitsPerSecond);
  scoped_refptr<Sink> sink = Connect(0);
  splitter->fake()->packet_size = 300'000;
  control->Pause();
  const std::vector<Sample> samples = sink->WaitForEnd();
  ASSERT_EQ(samples.size(), 10u);
  // One and a half times the packet, as ReallocateBuffers is asked for.
  EXPECT_EQ(samples.back().buffer_size, 450'000);
  EXPECT_EQ(sink->flushes(), 0) << "nothing was held, and queued sound would be lost";
}

// The sink keeps the buffer of the small first packet, so the allocator refuses to grow for the
// second one and the pin flushes by itself. That flush cannot end before another begins, which is
// the one of the seek. So the seek is sure to arrive while the delivery thread is still making
// room, and neither may wait for the other for good.
TEST_F(SplitterTest, SeeksWhileALargePacketMakesRoom) {
  Build({1}, 8 * kUnitsPerSecond);
  scoped_refptr<Sink> sink = Connect(0);
  splitter->fake()->packet_size = 300'000;
  splitter->fake()->small_packets = 1;
  sink->KeepFirstBuffer();
  sink->HoldAt(kPacket);  // as a player does that is paused
  sink->DelayEndOfFlush(2);
  control->Pause();
  sink->WaitForFlush();  // the packet's own
  Seek(5 * kUnitsPerSecond);
  // Only now is the hold lifted, so that no packet from before the seek is let through.
  sink->WaitForSegment(5 * kUnitsPerSecond);
  sink->HoldAt(INT64_MAX);
  // The 3 s after the target, with the large packet of the old run left out.
  ExpectPackets(sink->WaitForEnd(), 0, 30);
}

TEST_F(SplitterTest, PushesARangeOnTheCallersThread) {
  Build({1, 2}, 3 * kUnitsPerSecond + kPacket);
  scoped_refptr<Sink> sink = Connect(0);
  ASSERT_EQ(splitter->EnableSyncMode(), S_OK);
  EXPECT_EQ(splitter->PushRange(-1, -1), E_FAIL);  // stopped
  control->Run();
  // The mode can be chosen only while the graph is stopped, whereas PushRange needs it to run.
  EXPECT_EQ(splitter->EnableSyncMode(), E_FAIL);
  const struct {
    int64_t start;
    int64_t stop;
    HRESULT result;
    size_t packets;
  } cases[] = {
      {-1, -1, S_OK, 31},  // all, though the duration says 3 s
      {kUnitsPerSecond, 2 * kUnitsPerSecond, S_OK, 10},
      {2 * kUnitsPerSecond, 9 * kUnitsPerSecond, S_FALSE, 11},
      {-1, kUnitsPerSecond, S_OK, 10},
  };
  for (const auto& c : cases) {
    // The trace is the index of the case.
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(splitter->PushRange(c.start, c.stop), c.result);
    ExpectPackets(sink->WaitForEnd(), 0, c.packets);
  }
  // An empty range is refused rather than answered with an end at once.
  EXPECT_EQ(splitter->PushRange(kUnitsPerSecond, kUnitsPerSecond), E_INVALIDARG);
}

// Two streams and the input make three pins, with indexes 0 to 2. The output pins live through a
// pause and go with the removal from the graph, which leaves the input. A reference taken before
// keeps its pin alive beyond that.
TEST_F(SplitterTest, KeepsItsPinsUntilItIsStopped) {
  Build({3, 5}, kUnitsPerSecond);
  EXPECT_EQ(splitter->GetPinCount(), 3);
  EXPECT_EQ(splitter->GetPin(-1), nullptr);
  EXPECT_EQ(splitter->GetPin(3), nullptr);
  scoped_refptr<IPin> pin = splitter->GetPin(1);
  control->Pause();
  EXPECT_EQ(graph->RemoveFilter(splitter.get()), VFW_E_NOT_STOPPED);
  control->Stop();
  EXPECT_EQ(graph->RemoveFilter(splitter.get()), S_OK);
  EXPECT_EQ(splitter->GetPinCount(), 1);
  PinDirection direction;  // whoever holds a pin may still ask it
  EXPECT_EQ(pin->QueryDirection(&direction), S_OK);
}

TEST_F(SplitterTest, TellsTheFormatOfItsSound) {
  Build({1}, kUnitsPerSecond);
  auto info = zenmo::Query<IGetAudioInfo>(splitter->GetPin(0));
  int32_t rate = 0;
  EXPECT_EQ(info->GetBitRate(&rate), E_FAIL);  // not connected
  scoped_refptr<Sink> sink = Connect(0);
  EXPECT_EQ(info->GetBitRate(nullptr), E_POINTER);
  EXPECT_EQ(info->GetBitRate(&rate), S_OK);
  // 16,000 bytes a second times 8 bits.
  EXPECT_EQ(rate, 128'000);
  // No expected value is -1, so a method that fails to write its result is noticed.
  int16_t channels = -1, tag = -1, bits = -1;
  info->GetChannels(&channels);
  info->GetFormatTag(&tag);
  info->GetSampleRate(&rate);
  info->GetBitsPerSample(&bits);
  EXPECT_EQ(std::tuple(channels, tag, rate, bits), std::tuple(2, 1, 8000, 8));
  char name[3];
  EXPECT_EQ(info->GetFormatName(name, 1), E_POINTER);
  // A buffer of 3 takes "FA" and the closing zero: the name is cut, and that still counts as
  // success. A size of 1 has no room for even one letter.
  EXPECT_EQ(info->GetFormatName(name, 3), S_OK);
  EXPECT_STREQ(name, "FA");
}

TEST_F(SplitterTest, TellsWhatItsSeekingCanDo) {
  Build({1}, kUnitsPerSecond);
  const struct {
    DWORD asked;
    // All that is asked for gives S_OK, a part of it S_FALSE, and nothing of it E_FAIL. 0x3F has
    // one bit more than the 0x37 on offer, and 0x40 shares none with it. Asking for nothing
    // succeeds.
    HRESULT result;
  } cases[] = {{0, S_OK}, {0x37, S_OK}, {0x3F, S_FALSE}, {0x40, E_FAIL}};
  for (const auto& c : cases) {
    DWORD capabilities = c.asked;
    EXPECT_EQ(splitter->CheckCapabilities(&capabilities), c.result) << c.asked;
  }
  DWORD capabilities = 0;
  EXPECT_EQ(splitter->GetCapabilities(&capabilities), S_OK);
  EXPECT_EQ(capabilities, 0x37u);

  GUID format = GUID_NULL;
  EXPECT_EQ(splitter->IsFormatSupported(&format), S_FALSE);
  EXPECT_EQ(splitter->SetTimeFormat(&format), E_INVALIDARG);
  // Overwrites the null format, so the calls after it test the preferred one.
  EXPECT_EQ(splitter->QueryPreferredFormat(&format), S_OK);
  EXPECT_EQ(format, TIME_FORMAT_MEDIA_TIME);
  EXPECT_EQ(splitter->SetTimeFormat(&format), S_OK);
  EXPECT_EQ(splitter->IsUsingTimeFormat(&format), S_OK);

  EXPECT_EQ(splitter->SetRate(0.0), E_INVALIDARG);
  LONGLONG stop = 0;
  EXPECT_EQ(splitter->GetStopPosition(&stop), S_OK);
  // No stop was set, so the stop position is the duration.
  EXPECT_EQ(stop, kUnitsPerSecond);
}

// Without streams FakeContainer::Open fails. The graph is put together by hand because Build
// asserts that the connection succeeds.
TEST_F(SplitterTest, RefusesWhatItsContainerRefuses) {
  CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
  control = zenmo::Query<IMediaControl>(graph);
  source = CreateMediaSourceFromStream(zenmo::Make<MemoryStream>("0123", 4).get());
  splitter = zenmo::Make<FakeSplitter>(std::vector<int32_t>{}, 0);
  graph->AddFilter(source.get(), L"Source");
  graph->AddFilter(splitter.get(), L"Splitter");
  EXPECT_EQ(graph->ConnectDirect(source->GetPin(0), splitter->GetPin(0), nullptr),
            BaseSplitter::kUnrecognised);
  // The refused connection leaves no output pins behind.
  EXPECT_EQ(splitter->GetPinCount(), 1);
}

}  // namespace
}  // namespace playcore
