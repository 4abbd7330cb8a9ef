// Fades and changes of track, as a listener hears them.
#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <functional>
#include <thread>

#include "playcore/include/player_config.h"
#include "playcore/include/singing_control.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace {

using namespace test;

// Plays songs whose samples tell their own place: the ratio of the channels gives time and track,
// and the right channel gives the volume, so fades and track changes can be read from the sound
// itself. Ramp describes such a track for ffmpeg, Listen turns what an Ear has heard into Frames,
// and StepsOf gathers these into runs of equal volume. ListenUntil goes by the positions the
// player reports, and the tests then compare steps or places in the song.
constexpr size_t kRate = 44100;

// A frame of a song whose left channel rises with the time, to 0.9 in 10
// seconds, and falls in the second track. The right channel is constant.
struct Frame {
  double position;  // seconds
  int track;
  double level;  // 1 is the song as it is
};

// The 0.1 keeps the left channel off zero at the start, so its sign, and with it the track, shows
// from the beginning.
std::string Ramp(const std::string& sign) {
  return " -f lavfi -i 'aevalsrc=" + sign + "0.09*(t+0.1)|0.3:s=44100:d=9' ";
}

std::vector<Frame> Listen(const Ear& ear) {
  std::vector<Frame> frames;
  for (uint32_t heard : ear.Heard()) {
    int16_t channels[2];
    memcpy(channels, &heard, sizeof(channels));
    const double ratio = static_cast<double>(channels[0]) / channels[1];
    // A fade scales both channels alike, so the ratio is unaffected. At 0.9 s the left is 0.09 and
    // the right 0.3: the ratio is 0.3, and 0.3 * 0.3 / 0.09 - 0.1 gives 0.9 back.
    frames.push_back({std::abs(ratio) * 0.3 / 0.09 - 0.1, ratio < 0, channels[1] / (0.3 * 32768)});
  }
  return frames;
}

class SmoothPlaybackTest : public testing::Test {
 protected:
  void Open(const std::string& path) {
    player_->OpenStream(OpenFile(path).get(), nullptr, nullptr);
  }
  // What has been heard when the player reports this position.
  std::vector<Frame> ListenUntil(double seconds) {
    const auto is_there = [&] {
      const std::vector<int64_t> positions = sink_.positions();
      return !positions.empty() && positions.back() > seconds * 1e7;
    };
    while (!is_there()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return Listen(ear_);
  }

  Sink sink_;
  const scoped_refptr<ICorePlayer2> player_ = CreatePlayer(&sink_);
  const Ear ear_;
};

struct Step {
  int tenths;  // of the full level
  double seconds;
};

std::vector<Step> StepsOf(const std::vector<Frame>& frames) {
  std::vector<Step> steps;
  for (const Frame& frame : frames) {
    const int tenths = static_cast<int>(std::lround(frame.level * 10));
    EXPECT_NEAR(frame.level * 10, tenths, 0.01);
    if (steps.empty() || steps.back().tenths != tenths) steps.push_back({tenths, 0});
    steps.back().seconds += 1.0 / kRate;
  }
  return steps;
}

// The median, since a busy machine draws out single steps.
double UsualSeconds(std::vector<Step> steps) {
  std::ranges::sort(steps, {}, &Step::seconds);
  return steps.empty() ? 0 : steps[steps.size() / 2].seconds;
}

TEST_F(SmoothPlaybackTest, RisesAfterPlayAndFallsBeforePause) {
  Open(MakeMedia("ramp.wav", Ramp("") + "-c:a pcm_s16le"));
  player_->Play();
  ListenUntil(1);
  player_->Pause();
  // The fall is taken as over when 300 ms bring no new frames.
  for (size_t heard = 0; heard != ear_.Heard().size();) {
    heard = ear_.Heard().size();
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
  }
  const std::vector<Step> steps = StepsOf(Listen(ear_));
  const auto full = std::ranges::find(steps, 10, &Step::tenths);
  ASSERT_NE(full, steps.end());
  // 1, 2 ... 10, 9 ... 2; a busy machine may leave out a few.
  EXPECT_TRUE(std::ranges::is_sorted(steps.begin(), full, {}, &Step::tenths));
  EXPECT_TRUE(std::ranges::is_sorted(full, steps.end(), std::greater(), &Step::tenths));
  // The full sequence has 10 steps up and 8 down, 18 in all, so three may be missing.
  EXPECT_GE(steps.size(), 15u);
  EXPECT_NEAR(UsualSeconds({steps.begin(), full}), 0.06, 0.021);
  // The full level is left out of both medians, since it lasts as long as the song plays on and
  // not as long as a step.
  EXPECT_NEAR(UsualSeconds({full + 1, steps.end()}), 0.06, 0.021);
}

class ChangeOfTrack : public SmoothPlaybackTest, public testing::WithParamInterface<const char*> {};
// From 0.5 s on both tracks may lack two seconds, which the player leaves out.
INSTANTIATE_TEST_SUITE_P(, ChangeOfTrack, testing::Values("0", "between(pts*tb,0.5,2.5)"));

TEST_P(ChangeOfTrack, GoesOnAtTheSamePlace) {
  const std::string whole =
      MakeMedia("whole.mka", Ramp("") + Ramp("-") + "-map 0 -map 1 -c:a flac -sample_fmt s16");
  // The packets are copied and not encoded again, and those the expression selects are dropped;
  // with "0" none are.
  Open(MakeMedia("two.mka",
                 "-i " + whole + " -map 0 -c copy -bsf:a \"noise=drop='" + GetParam() + "'\""));
  player_->Play();
  const size_t before = ListenUntil(1).size();
  player_->SelectAudioTrack(1);
  const std::vector<Frame> frames = ListenUntil(2);
  // Without a frame of the second track this is frames.size(), which the assertion catches before
  // it serves as an index.
  const size_t change = std::ranges::find(frames, 1, &Frame::track) - frames.begin();
  ASSERT_LT(change, frames.size());
  EXPECT_LT(change, before + kRate);
  EXPECT_NEAR(frames[change].position, frames[change - 1].position, 0.3);
  EXPECT_EQ(std::ranges::find(frames.begin() + change, frames.end(), 0, &Frame::track),
            frames.end());
}

TEST_F(SmoothPlaybackTest, RefusesThreeTracks) {
  Open(MakeMedia("three.mka", Ramp("") + Ramp("-") + Ramp("-") + "-map 0 -map 1 -map 2 -c:a flac"));
  EXPECT_TRUE(sink_.WaitFor("error 0"));
  EXPECT_EQ(sink_.last_error(), 0x8004025C);
}

TEST_F(SmoothPlaybackTest, FadesAsLongAsTheHostWants) {
  auto config = zenmo::Query<IPlayerConfig2>(player_);
  ASSERT_TRUE(config);
  // A rise of 1000 ms in ten levels makes 0.1 s a step, as checked below.
  config->SetFadingDuration(1000, 300);
  config->EnableAudioFading(true);
  Open(MakeMedia("ramp.wav", Ramp("") + "-c:a pcm_s16le"));
  player_->Play();
  const std::vector<Step> steps = StepsOf(ListenUntil(1.5));
  ASSERT_EQ(steps.back().tenths, 10);
  EXPECT_NEAR(UsualSeconds({steps.begin(), steps.end() - 1}), 0.1, 0.021);
}

TEST_F(SmoothPlaybackTest, KnowsItsDevices) {
  auto config = zenmo::Query<IPlayerConfig2>(player_);
  EXPECT_TRUE(config->SelectOutputDevice(L"Default DirectSound Device"));
  EXPECT_FALSE(config->SelectOutputDevice(L"Another device"));
  // The config interface leads to the singing one of the same player. No controller has been
  // created, and still the mode is kept and the volume reads 100.
  auto singing = zenmo::Query<ISingingControl>(config);
  ASSERT_TRUE(singing);
  singing->SetPlaybackMode(2);
  EXPECT_EQ(singing->GetPlaybackMode(), 2);
  EXPECT_EQ(singing->GetVolume(), 100);
}

}  // namespace
