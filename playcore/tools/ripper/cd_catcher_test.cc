/*
 * Tests the ripper through its exported interface, on simulated drives: D holds an audio disc, E
 * one with a data track. A sink notes the calls it gets on the ripper's thread, and the tests
 * compare its notes with what they expect. The sink can also refuse, cancel or block inside a
 * call, which lets a test fix the order of the two threads.
 */
#include "playcore/include/cd_catcher.h"

#include <gmock/gmock.h>

#include <functional>

#include "common/unknown.h"
#include "platform/base/thread.h"
#include "platform/base/waitable_event.h"
#include "platform/cdrom/testing/test_discs.h"

namespace playcore {
namespace {

using cdrom::ReadResult;
using testing::ElementsAre;

// Notes down what it hears. The test reads it after a wait, or after the ripper's end.
class Sink : public ICDCatchSink {
 public:
  HRESULT QueryInterface(REFIID, void**) override { return E_NOINTERFACE; }
  ULONG AddRef() override { return ++references; }
  // Never deletes, since the sinks live on the stack of a test. Reaching 0 only tells a waiting
  // test that the ripper has let go.
  ULONG Release() override {
    const int left = --references;
    if (left == 0) released.Signal();
    return left;
  }

  void OnDiscInfo(int32_t ok, const CDDiscInfo* disc) override {
    // This copies only the pointers to the arrays, so their contents are copied below. A refused
    // disc has no tracks and leaves both lists empty.
    info = *disc;
    tracks.assign(disc->tracks, disc->tracks + disc->trackCount);
    starts.assign(disc->trackStarts, disc->trackStarts + disc->trackCount);
    Note("disc " + std::to_string(ok));
  }
  bool BeginTrack(int32_t number) override { return Note("begin " + std::to_string(number)); }
  bool EndTrack() override { return Note("end"); }
  bool OnData(const void* data, int32_t bytes, int32_t rate, int32_t channels, int32_t bits,
              bool is_float) override {
    EXPECT_EQ(base::CurrentThreadName(), "cd_catcher");
    EXPECT_LE(bytes, 30'576);
    EXPECT_EQ(std::tuple(rate, channels, bits, is_float), std::tuple(44100, 2, 16, false));
    pcm.append(static_cast<const char*>(data), bytes);
    // Asks under the name "data" without noting it. The samples are kept first, so a refused block
    // is still in pcm.
    return answer("data");
  }
  void OnError() override { End("error"); }
  void OnFinished(uint32_t total, uint32_t read) override {
    End("finished " + std::to_string(total) + " " + std::to_string(read));
  }

  std::function<bool(const std::string& event)> answer = [](auto&) { return true; };
  std::string events;  // all but the data
  std::string pcm;
  CDDiscInfo info{};
  std::vector<CDTrackInfo> tracks;
  std::vector<int64_t> starts;
  std::atomic<int> references{0};
  base::WaitableEvent ended{false, false}, released{false, false};

 private:
  bool Note(const std::string& event) {
    EXPECT_EQ(base::CurrentThreadName(), "cd_catcher");
    events += (events.empty() ? "" : ", ") + event;
    return answer(event);
  }
  // The signal comes last, so that a test that wakes finds the event noted.
  void End(const std::string& event) {
    Note(event);
    ended.Signal();
  }
};

scoped_refptr<ICDCatch> MakeCatcher() {
  ICDCatch* catcher = nullptr;
  EXPECT_EQ(CreateCDCatcher(&catcher), S_OK);
  return scoped_refptr<ICDCatch>(catcher);
}

class CDCatcherTest : public testing::Test {
 protected:
  CDCatcherTest() { test::SetDrives("D=" + cd_.cue_sheet + ";E=" + mixed_.cue_sheet); }

  static void Rip(ICDCatch* catcher, Sink* sink) {
    ASSERT_TRUE(catcher->Open(L"D:\\", sink));
    ASSERT_TRUE(catcher->Run());
    sink->ended.Wait();
  }

  const test::AudioCd cd_, mixed_{test::kDataAndAudioTrack, "mixed"};
};

constexpr char kAllTracks[] = "disc 1, begin 1, end, begin 2, end, begin 3, end, ";

TEST_F(CDCatcherTest, RipsEveryByteOfTheDisc) {
  Sink sink;
  const auto catcher = MakeCatcher();
  Rip(catcher.get(), &sink);
  EXPECT_EQ(sink.events, std::string(kAllTracks) + "finished 3528000 3528000");
  EXPECT_TRUE(sink.pcm == cd_.samples);
  EXPECT_THAT(sink.info, testing::FieldsAre(0x0E001403, 16, 2, 44100, 1'411'200, false, 3, 22,
                                            testing::_, testing::_));
  EXPECT_THAT(sink.starts, ElementsAre(150, 525, 1087));
  // The lengths are in units of 100 ns, rounded down: track 2 has 1087 - 525 = 562 sectors at 75 a
  // second, so 74,933,333.
  EXPECT_THAT(sink.tracks, ElementsAre(testing::FieldsAre(1, 0, 50'000'000),
                                       testing::FieldsAre(2, 0, 74'933'333),
                                       testing::FieldsAre(3, 0, 75'066'666)));

  // The end of a rip doesn't close the ripper; only Close lets go of the session and its sink.
  EXPECT_FALSE(catcher->Open(L"D:\\", &sink));
  catcher->Close();
  EXPECT_FALSE(catcher->Run());
  sink.released.Wait();
}

TEST_F(CDCatcherTest, CountsTracksFromTheFirstOfTheDisc) {
  test::DriveFaults faults;
  faults.first_track = 7;
  Sink sink;
  // The temporary catcher lives until Rip returns, and its end waits for the ripper's thread, so
  // the sink is at rest below.
  Rip(MakeCatcher().get(), &sink);
  EXPECT_THAT(sink.events, testing::StartsWith("disc 1, begin 7, end, begin 8, end, begin 9, end"));
  EXPECT_TRUE(sink.pcm == cd_.samples);
}

// Reads take 13 sectors of 2,352 bytes, so sector 20 spoils the second block, 13 to 25. An
// unreadable block is tried three times, then left out: 30,576 bytes fewer are read, but the total
// stays. A changed disc or a lost drive ends the rip at the first failure.
TEST_F(CDCatcherTest, GoesOnBehindBadSectorsButNotWithoutTheDisc) {
  const std::string all = kAllTracks;
  const struct {
    const char* what;
    ReadResult failure;
    int failures;
    int failed_reads;
    std::string events;
    std::string pcm;
  } cases[] = {
      {"read at the third try", ReadResult::kUnreadable, 2, 2, all + "finished 3528000 3528000",
       cd_.samples},
      {"never read", ReadResult::kUnreadable, 99, 3, all + "finished 3528000 3497424",
       cd_.Sectors(0, 13) + cd_.Sectors(26, 1500)},
      {"changed", ReadResult::kDiscChanged, 99, 1, "disc 1, begin 1, error", cd_.Sectors(0, 13)},
      {"unplugged", ReadResult::kDeviceGone, 99, 1, "disc 1, begin 1, error", cd_.Sectors(0, 13)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::DriveFaults faults;
    faults.bad_sector = 20;
    faults.failure = c.failure;
    faults.failures_left = c.failures;
    Sink sink;
    Rip(MakeCatcher().get(), &sink);
    EXPECT_EQ(sink.events, c.events);
    EXPECT_EQ(faults.failed_reads, c.failed_reads);
    EXPECT_TRUE(sink.pcm == c.pcm);
  }
}

TEST_F(CDCatcherTest, NeedsADriveThatIsReady) {
  test::DriveFaults faults;
  faults.ready = false;
  Sink sink;
  const auto catcher = MakeCatcher();
  EXPECT_FALSE(catcher->Run());
  EXPECT_FALSE(catcher->Open(L"F:\\", &sink));
  EXPECT_FALSE(catcher->Open(L"D:\\Track01.cda", &sink));
  EXPECT_FALSE(catcher->Open(nullptr, &sink));
  EXPECT_FALSE(catcher->Open(L"D:\\", nullptr));
  // Open succeeds and the disc is reported even so; it is the rip that fails.
  Rip(catcher.get(), &sink);
  EXPECT_EQ(sink.events, "disc 1, error");
}

// A refusal ends the rip with an error. So does a cancel within a track, but one that comes as
// track 1 ends lets the rip finish with that track alone: 375 sectors, or 882,000 bytes.
TEST_F(CDCatcherTest, EndsWhenTheHostRefusesOrCancels) {
  const struct {
    const char* at;
    bool cancels;
    const char* events;
  } cases[] = {
      {"begin 2", false, "disc 1, begin 1, end, begin 2, error"},
      {"data", false, "disc 1, begin 1, error"},
      {"end", false, "disc 1, begin 1, end, error"},
      {"data", true, "disc 1, begin 1, error"},
      {"end", true, "disc 1, begin 1, end, finished 882000 882000"},
  };
  for (const auto& c : cases) {
    Sink sink;
    auto catcher = MakeCatcher();
    sink.answer = [&](const std::string& event) {
      if (event == c.at && c.cancels) catcher->Cancel();
      // A cancelling sink still agrees, so that nothing but the cancel stops the rip.
      return event != c.at || c.cancels;
    };
    Rip(catcher.get(), &sink);
    EXPECT_EQ(sink.events, c.events) << c.at;
  }
}

// The two rips queued before the cancel share its flag and end in errors; the third takes the new
// flag and runs.
TEST_F(CDCatcherTest, ACancelReachesAllRipsBeforeItAndNoneAfter) {
  Sink sink;
  base::WaitableEvent posted(true, false), finished(true, false);
  sink.answer = [&](const std::string& event) {
    // Holds the ripper in its first call until all the rips are queued.
    posted.Wait();
    // The cancelled rips signal `ended` too, so the last one needs an event of its own.
    if (event.starts_with("finished")) finished.Signal();
    return true;
  };
  auto catcher = MakeCatcher();
  EXPECT_TRUE(catcher->Open(L"D:", &sink) && catcher->Run() && catcher->Run());
  catcher->Cancel();
  EXPECT_TRUE(catcher->Run());
  posted.Signal();
  finished.Wait();
  // Waits for the ripper's thread, after which the events and the count are final.
  catcher = nullptr;
  EXPECT_THAT(sink.events, testing::StartsWith("disc 1, error, error, begin 1, end, begin 2"));
  EXPECT_EQ(sink.references, 0);
}

TEST_F(CDCatcherTest, RefusesADiscWithADataTrackAndCanBeOpenedFromThere) {
  Sink refused, second;
  const auto catcher = MakeCatcher();
  refused.answer = [&](const std::string& event) {
    // The failed session is forgotten before the sink is told, so Open works from inside this
    // call.
    if (event == "disc 0") {
      EXPECT_TRUE(catcher->Open(L"D:", &second) && catcher->Run());
    }
    return true;
  };
  ASSERT_TRUE(catcher->Open(L"E:", &refused));
  second.ended.Wait();
  EXPECT_EQ(refused.events, "disc 0");
  EXPECT_THAT(refused.info, testing::FieldsAre(0, 0, 0, 0, 0, false, 0, 0, nullptr, nullptr));
  EXPECT_EQ(refused.references, 0);
  EXPECT_TRUE(second.pcm == cd_.samples);
}

// The first sink blocks the ripper, so the session for E is closed before its disc is read. When
// that read fails, the ripper must forget no session but that one, or the Run for the newer one
// would be refused.
TEST_F(CDCatcherTest, AFailedOpenAnswersItsRunAndLeavesANewerOpenAlone) {
  Sink first, refused, newer;
  base::WaitableEvent posted(true, false);
  first.answer = [&](auto&) { return posted.Wait(), true; };
  const auto catcher = MakeCatcher();
  EXPECT_TRUE(catcher->Open(L"D:", &first));
  catcher->Close();
  EXPECT_TRUE(catcher->Open(L"E:", &refused) && catcher->Run());
  catcher->Close();
  EXPECT_TRUE(catcher->Open(L"D:", &newer));
  posted.Signal();
  refused.ended.Wait();
  EXPECT_EQ(refused.events, "disc 0, error");
  ASSERT_TRUE(catcher->Run());
  newer.ended.Wait();
  EXPECT_TRUE(newer.pcm == cd_.samples);
}

// The catcher ends on the ripper's own thread, which can't wait for itself, so the worker goes to
// the reaper. Both rips are cancelled, and each still answers with an error.
TEST_F(CDCatcherTest, MayBeReleasedFromInsideTheSink) {
  Sink sink;
  base::WaitableEvent posted(true, false);
  auto catcher = MakeCatcher();
  sink.answer = [&](const std::string& event) {
    posted.Wait();
    if (event == "data") catcher = nullptr;
    return true;
  };
  EXPECT_TRUE(catcher->Open(L"D:", &sink) && catcher->Run() && catcher->Run());
  posted.Signal();
  // No catcher is left to wait for; the last release of the sink shows that the ripper is done
  // with it.
  sink.released.Wait();
  EXPECT_EQ(sink.events, "disc 1, begin 1, error, error");
}

}  // namespace
}  // namespace playcore
