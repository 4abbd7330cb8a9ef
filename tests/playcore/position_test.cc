// The position that a host is told, against what its listener hears.
#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "platform/base/waitable_event.h"
#include "tests/playcore/player_host.h"
#include "tests/playcore/watched_stream.h"
#include "tests/support/media.h"

namespace {

using namespace test;
using namespace std::chrono_literals;

constexpr int kRate = 44100;

// No frame of it is silent.
std::string Song(const std::string& seconds) {
  return MakeMedia("level" + seconds + ".wav",
                   "-f lavfi -i 'aevalsrc=0.5|0.5:s=44100:d=" + seconds + "' -c:a pcm_s16le");
}

// The fade at the beginning may be silent.
double SecondsOfSilence(const std::vector<uint32_t>& heard) {
  if (heard.size() < kRate) return 0;
  return static_cast<double>(std::count(heard.begin() + kRate, heard.end(), 0u)) / kRate;
}

// Holds each position against what has been heard by then.
class ListeningSink : public Sink {
 public:
  void OnPosition(intptr_t cookie, int64_t position) override {
    const std::vector<uint32_t> heard = ear.Heard();
    const double seconds = static_cast<double>(heard.size()) / kRate - SecondsOfSilence(heard);
    leads_by = std::max(leads_by.load(), position / 1e7 - seconds);
    // On a busy machine the sound goes on while we look. What was heard at the call
    // before was heard before this position was taken.
    lags_by = std::max(lags_by.load(), std::exchange(heard_before_, seconds) - position / 1e7);
    Sink::OnPosition(cookie, position);
  }

  const Ear ear;
  std::atomic<double> leads_by{0};
  std::atomic<double> lags_by{0};

 private:
  double heard_before_ = 0;
};

// Until a position of at least so many seconds has been told.
void WaitForPosition(const Sink& sink, double seconds) {
  while (sink.positions().empty() || sink.positions().back() < seconds * 1e7) {
    std::this_thread::sleep_for(5ms);
  }
}

TEST(Position, StandsWhileAStreamStallsAndTheGapIsHeard) {
  PlayCore();
  ListeningSink sink;
  base::WaitableEvent goes_on(true, false);
  const auto player = CreatePlayer(&sink);
  const auto stream = zenmo::Make<WatchedStream>(Song("4.5"), [&](int64_t position) {
    if (position >= 3 * kRate * 4) {
      goes_on.Wait();
    }
  });
  player->OpenStream(stream.get(), nullptr, nullptr);
  player->Play();
  WaitForPosition(sink, 2.9);
  const auto stands = [&] {
    const std::vector<int64_t> told = sink.positions();
    return told.back() == told[told.size() - 3];
  };
  while (!stands()) std::this_thread::sleep_for(5ms);
  std::this_thread::sleep_for(2700ms);
  goes_on.Signal();
  ASSERT_TRUE(sink.WaitFor("ended 0", 60));

  const std::vector<uint32_t> heard = sink.ear.Heard();
  const double gap = SecondsOfSilence(heard);
  EXPECT_GE(gap, 2.7);
  EXPECT_LT(gap, 6);
  EXPECT_NEAR(static_cast<double>(heard.size()) / kRate - gap, 4.5, 0.001);
  EXPECT_TRUE(std::ranges::is_sorted(sink.positions()));
  EXPECT_LT(sink.leads_by, 0.15);
  EXPECT_LT(sink.lags_by, 0.15);
}

TEST(Position, GoesOnInTheLastFractionOfAWaveFileAlsoAfterAFlush) {
  Sink sink;
  const auto player = CreatePlayer(&sink);
  const Ear ear;
  player->OpenStream(OpenFile(Song("1.99")).get(), nullptr, nullptr);
  player->Play();
  WaitForPosition(sink, 1.3);
  player->FlushPendingAudioData();
  ASSERT_TRUE(sink.WaitFor("ended 0", 60));
  EXPECT_TRUE(std::ranges::is_sorted(sink.positions()));
  EXPECT_LE(sink.positions().back(), 20'000'000);
  const std::vector<uint32_t> heard = ear.Heard();
  EXPECT_NEAR(static_cast<double>(heard.size()) / kRate - SecondsOfSilence(heard), 1.99, 0.15);
}

TEST(Position, SeeksFarOutsideTheSongEndAtItsEdges) {
  Sink sink;
  const auto player = CreatePlayer(&sink);
  player->OpenStream(OpenFile(Song("4.5")).get(), nullptr,
                     zenmo::Make<Excerpt>(10'000'000, -1).get());
  player->Seek(-30'000'000);
  player->Seek(INT64_MAX);
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 0"));
  ASSERT_GE(sink.positions().size(), 2u);
  EXPECT_EQ(0, sink.positions()[0]);
  EXPECT_GT(sink.positions()[1], 35'000'000);
}

}  // namespace
