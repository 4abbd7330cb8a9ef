#include "playcore/audio/gap_filler.h"

#include "platform/graph/base_reference_clock.h"
#include "playcore/audio/testing/filter_test.h"

namespace playcore {
namespace {

constexpr int kRate = 1000;  // a frame is a millisecond
constexpr REFERENCE_TIME kMillisecond = kUnitsPerSecond / 1000;

// Each sample value with the number of frames for which it stays.
using Runs = std::vector<std::pair<int, int>>;

class GapFillerTest : public FilterTest {
 protected:
  GapFillerTest() : FilterTest(zenmo::Make<GapFiller>()) {}

  // 100 ms of the next number.
  void SendBlock(int milliseconds, bool discontinuity = false) {
    Send(std::vector<int16_t>(100, ++sent_), milliseconds * kMillisecond, discontinuity);
  }
  void Begin() {
    sent_ = 0;
    pieces().clear();
    source_->pin()->DeliverNewSegment(0, kUnitsPerSecond, 1);
  }
  Runs Heard() {
    Runs runs;
    for (const Piece& piece : pieces()) {
      const auto* samples = reinterpret_cast<const int16_t*>(piece.data.data());
      for (size_t i = 0; i < piece.data.size() / 2; ++i) {
        if (runs.empty() || runs.back().first != samples[i]) runs.push_back({samples[i], 0});
        ++runs.back().second;
      }
    }
    return runs;
  }

 private:
  int16_t sent_ = 0;
};

TEST_F(GapFillerTest, PlaysSilenceWhereTheSoundHasAGap) {
  const struct {
    const char* what;
    std::vector<int> times;
    Runs heard;
  } cases[] = {
      {"no gap", {0, 102, 199}, {{1, 100}, {2, 100}, {3, 100}}},
      {"a gap", {0, 700, 800}, {{1, 100}, {0, 600}, {2, 100}, {3, 100}}},
      {"two",
       {0, 200, 300, 500, 600},
       {{1, 100}, {0, 100}, {2, 100}, {3, 100}, {0, 100}, {4, 100}, {5, 100}}},
      {"small ones add up",
       {0, 130, 230, 360, 460},
       {{1, 100}, {2, 100}, {3, 100}, {0, 60}, {4, 100}, {5, 100}}},
      {"times that run faster than the sound",
       {0, 109, 218, 327, 436, 545, 654},
       {{1, 100}, {2, 100}, {3, 100}, {4, 100}, {5, 100}, {6, 100}, {7, 100}}},
      {"times that were noted late and catch up",
       {0, 118, 209, 300, 418, 509, 600, 718, 809},
       {{1, 100}, {2, 100}, {3, 100}, {4, 100}, {5, 100}, {6, 100}, {7, 100}, {8, 100}, {9, 100}}},
      {"a late beginning", {700, 800}, {{0, 700}, {1, 100}, {2, 100}}},
      {"one wrong time", {0, 900, 200}, {{1, 100}, {2, 100}, {3, 100}}},
      {"one before a gap", {0, 900, 700, 800}, {{1, 100}, {2, 100}, {0, 500}, {3, 100}, {4, 100}}},
      {"a wrong time at the end", {0, 900}, {{1, 100}, {2, 100}}},
      {"a jump", {0, 61'000, 61'100}, {{1, 100}, {2, 100}, {3, 100}}},
      {"times that go back", {0, 20, 120}, {{1, 100}, {2, 100}, {3, 100}}},
  };
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, kRate, 16)), S_OK);
  Run();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Begin();
    for (const int time : c.times) SendBlock(time);
    source_->pin()->DeliverEndOfStream();
    EXPECT_EQ(Heard(), c.heard);
  }
}

// The renderer waits for the first sound of a segment, and after a flush.
TEST_F(GapFillerTest, BeginsWhereADiscontinuityBegins) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, kRate, 16)), S_OK);
  Run();
  Begin();
  SendBlock(500, true);
  SendBlock(700);  // would wait for the next one
  source_->pin()->DeliverBeginFlush();
  source_->pin()->DeliverEndFlush();
  SendBlock(300, true);
  SendBlock(500, true);
  SendBlock(600, true);
  EXPECT_EQ(Heard(), (Runs{{1, 100}, {3, 100}, {0, 100}, {4, 100}, {5, 100}}));
}

struct StandingClock : base_classes_port::BaseReferenceClock {
  StandingClock() : BaseReferenceClock("", nullptr, nullptr) {}
  HRESULT GetTime(REFERENCE_TIME* out) override {
    *out = 400 * kMillisecond;
    return S_OK;
  }
};

TEST_F(GapFillerTest, LeavesOutTheSilenceThatThePictureHasPassed) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, kRate, 16)), S_OK);
  filter_->SetSyncSource(zenmo::Make<StandingClock>().get());
  Run();
  Begin();
  for (const int time : {0, 700, 800}) SendBlock(time);
  EXPECT_EQ(Heard(), (Runs{{1, 100}, {0, 300}, {2, 100}, {3, 100}}));
  EXPECT_TRUE(pieces()[1].discontinuity);
  EXPECT_EQ(pieces()[1].start, 400 * kMillisecond);

  // Behind a seek into the gap: of the first 300 ms nothing is heard.
  Begin();
  SendBlock(-300, true);
  for (const int time : {700, 800}) SendBlock(time);
  EXPECT_EQ(Heard(), (Runs{{1, 100}, {0, 500}, {2, 100}, {3, 100}}));
}

}  // namespace
}  // namespace playcore
