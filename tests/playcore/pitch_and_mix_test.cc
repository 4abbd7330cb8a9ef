// A song in another key, and with a voice, as it is heard.
#include <gtest/gtest.h>

#include <thread>

#include "platform/graph/media_time.h"
#include "playcore/audio/mixing/testing/mix_sounds.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/include/player_config.h"
#include "tests/playcore/sound_files.h"

namespace {

using namespace test;
using Samples = std::vector<int16_t>;

struct WithPitch : Excerpt {
  WithPitch() : Excerpt(0, 0) {}
  uint8_t GetPitchFilterFlag() override { return 1; }
};

struct DeviceNames : zenmo::Implements<IDeviceNameSink> {
  void OnDevice(const wchar_t* name) override {}
  void OnSelectedDevice(const wchar_t* name) override { selected = name; }
  std::wstring selected;
};

// 440 Hz.
std::string Tone(const std::string& name, const std::string& options) {
  return MakeMedia(name, "-f lavfi -i 'aevalsrc=sin(880*PI*t+1)/2' -ac 2 " + options);
}

class PitchAndMix : public testing::Test {
 protected:
  void Open(const std::string& song, bool pitch_flag) {
    player_->OpenStream(OpenFile(song).get(), nullptr,
                        pitch_flag ? zenmo::Make<WithPitch>().get() : nullptr);
  }
  void PlayToTheEnd() {
    player_->Play();
    ASSERT_TRUE(sink_.WaitFor("ended 0", 60));
  }

  // Without silence: a busy machine may have dropouts.
  Samples Heard() {
    std::vector<uint32_t> frames = ear_->Heard();
    std::erase(frames, 0);
    return SamplesOf(PcmBytes(frames));
  }
  // Waits for the fifth of a second that begins half a second from now.
  double FrequencySoon() {
    const size_t from = Heard().size() + 44100, count = 2 * 8820;
    const auto deadline = base::TimeTicks::Now() + base::TimeDelta::FromSeconds(30);
    Samples heard;
    while ((heard = Heard()).size() < from + count && base::TimeTicks::Now() < deadline) {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    heard.resize(from + count);
    // The first 20 ms tell when it began, the whole tells it exactly.
    const std::span<const int16_t> part = std::span(heard).subspan(from);
    const double frequency = FrequencyOf(part, 44100);
    EXPECT_NEAR(FrequencyOf(part.first(2 * 882), 44100), frequency, 5);
    return frequency;
  }
  // Until the player has carried out the commands so far: it answers each Play.
  void WaitForCommands() {
    auto answers = [this] { return std::ranges::count(sink_.EventNames(), "playing 0"); };
    const auto before = answers();
    player_->Play();
    while (answers() == before) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  Sink sink_;
  const scoped_refptr<ICorePlayer2> player_ = CreatePlayer(&sink_);
  std::optional<Ear> ear_{std::in_place};
};

class PitchOfAFormat : public PitchAndMix, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(, PitchOfAFormat, testing::Values("wav", "mp3"));

TEST_P(PitchOfAFormat, ChangesWithinHalfASecond) {
  player_->SetPitch(100);  // is kept for the open
  Open(Tone(std::string("tone.") + GetParam(), "-t 60"), true);
  player_->Play();
  EXPECT_NEAR(FrequencySoon(), 880, 1);
  for (const auto& [pitch, frequency] : {std::pair(-100, 220.0), {25, 523.3}, {5, 455.5}}) {
    player_->SetPitch(pitch);
    WaitForCommands();
    EXPECT_NEAR(FrequencySoon(), frequency, 1);
  }
}

TEST_F(PitchAndMix, KeepsThePitchOnAnotherDevice) {
  player_->SetPitch(100);
  Open(Tone("tone.wav", "-t 60"), true);
  player_->Play();
  EXPECT_NEAR(FrequencySoon(), 880, 1);
  auto config = zenmo::Query<IPlayerConfig2>(player_);
  auto names = zenmo::Make<DeviceNames>();
  config->GetOutputDeviceName(names.get());
  ASSERT_TRUE(config->SelectOutputDevice(names->selected.c_str()));
  WaitForCommands();
  EXPECT_NEAR(FrequencySoon(), 880, 1);
}

TEST_F(PitchAndMix, LeavesASongWithoutTheFlagAndOneOfTooHighARate) {
  player_->SetPitch(100);
  for (const auto& [rate, flag] : {std::pair("44100", false), {"352800", true}}) {
    SCOPED_TRACE(rate);
    const std::string song = Tone("tone.wav", std::string("-t 2.5 -ar ") + rate);
    ear_.emplace();
    Open(song, flag);
    PlayToTheEnd();
    std::vector<uint32_t> frames = SamplesOf<uint32_t>(DecodeByFfmpeg(song, "s16le"));
    std::erase(frames, 0);
    // The beginning fades in.
    const size_t count = frames.size() / 8;
    EXPECT_TRUE(PcmBytes(Heard()).ends_with(PcmBytes(frames).substr(4 * (frames.size() - count))));
  }
}

// What comes before them belongs to the fade-in.
Runs LastRuns(const Samples& heard, size_t count) {
  Runs runs = RunsOf(heard);
  runs.erase(runs.begin(), runs.end() - std::min(count, runs.size()));
  return runs;
}

class SongWithVoice : public PitchAndMix {
 protected:
  void OpenMixed(const std::string& song) {
    player_->OpenStreamWithMixer(OpenFile(song).get(), nullptr, nullptr, mixer_.get());
  }
  const std::string song_ = WriteFile("song.wav", ConstantWave(6, 8000));
  const scoped_refptr<HostMixer> mixer_ = zenmo::Make<HostMixer>(
      OpenFile(WriteFile("voice.wav", ConstantWave(3, 4000))), 2 * kUnitsPerSecond);
};

TEST_F(SongWithVoice, IsHeardWithTheVoiceInItsPlace) {
  OpenMixed(song_);
  PlayToTheEnd();
  const Runs runs = LastRuns(Heard(), 3);
  EXPECT_EQ(runs, (Runs{{8000, runs.at(0).second}, {11024, 143'999}, {8000, 48'001}}));
}

TEST_F(SongWithVoice, KeepsBothTogetherAfterASeek) {
  mixer_->music_volume = 50;
  OpenMixed(song_);
  player_->Seek(4 * kUnitsPerSecond);
  PlayToTheEnd();
  const Samples heard = Heard();
  EXPECT_LE(heard.size(), 2 * 96'000u);
  // The fade-in may take as long as the voice on a busy machine.
  EXPECT_EQ(LastRuns(heard, 1).at(0).first, 4000);
  ASSERT_GT(heard.size(), 2 * 48'002u);
  const int last_with_voice = heard.end()[-2 * 48'002], first_without = heard.end()[-2 * 48'001];
  EXPECT_NEAR(1.0 * last_with_voice / first_without, 7512.0 / 4000, 0.01);
}

TEST_F(SongWithVoice, DoesNotOpenWithFloatsOrSeveralStreams) {
  const std::string songs[] = {Tone("floats.wav", "-t 1 -c pcm_f32le"),
                               WriteFile("tone.dsf", playcore::MakeDsf(playcore::Modulate(
                                                         playcore::Tone(440, 0.5), 300'000))),
                               Tone("two.mka", "-t 1 -map 0 -map 0 -c libmp3lame")};
  for (const std::string& song : songs) {
    OpenMixed(song);
    EXPECT_TRUE(sink_.WaitFor("error 0")) << song;
  }
}

TEST_F(PitchAndMix, PlaysDsdAsPcmInAnotherKey) {
  player_->SetPitch(100);
  const playcore::DsdSound sound = playcore::Modulate(playcore::Tone(440, 0.5), 2'822'400);
  Open(WriteFile("tone.dsf", playcore::MakeDsf(sound)), true);
  PlayToTheEnd();
  PlayInfo info{};
  player_->GetPlayInfo(&info);
  const Samples heard = SamplesOf(DecodeByFfmpeg(HeardFile(), "s16le"));
  EXPECT_NEAR(FrequencyOf<int16_t>(heard, info.sample_rate), 880, 2);
}

}  // namespace
