/*
 * Runs both recorders through whole takes and judges them by the sound that comes out. A typical
 * test sets song_, sends tones as music and voice with Play and Sing, stops the recorder, and
 * measures the level of a tone in parts of the decoded take or of the voice file. Different
 * frequencies tell what was kept, dropped or moved. The song's time goes on only while Sing runs,
 * so the order of the calls is the timeline, however fast the test runs. Some tests make the
 * opening or writing of a file fail and look at the error.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>

#include "playcore/audio/singing/recorders/file_mix_control.h"
#include "playcore/audio/singing/recorders/mix_control.h"
#include "playcore/audio/testing/test_tones.h"
#include "tests/playcore/singing/singer.h"
#include "tests/support/nameless_files.h"

namespace playcore {
namespace {

using test::Samples;

class Recorders : public testing::Test {
 protected:
  template <class Recorder>
  void Create() {
    // song_ needs no lock, as the recorders ask for the song's time in calls that the test's
    // thread makes. Failures are reported from "Audio Mixer", hence the atomic count.
    recorder_ = Recorder::Create(
        base::FilePath::FromUTF8(path_).value(), [this] { return song_; }, [this] { ++failures_; });
    ASSERT_TRUE(recorder_);
  }
  // 1 kHz at -12 dB, in blocks of 10 ms, while the song goes on.
  void Sing(double seconds, int rate, double frequency = 1000) {
    const int end = static_cast<int>(seconds * rate);
    const Samples tone = StereoTone(frequency, rate, end, 0.25);
    for (int frame = 0; frame < end; frame += rate / 100) {
      const int frames = std::min(rate / 100, end - frame);
      // Moved on before the call, because a block's place is that at its end: 441 frames at 44.1
      // kHz are 100,000 units.
      if (song_ && song_->runs) song_->place += frames * kSecond / rate;
      ASSERT_EQ(recorder_->RecordData(&tone[2 * frame], frames, 2, 2, rate, 0), 0);
    }
  }
  // A countdown, and four pauses of song and recording, after each of which the song has faded
  // on for half a second. The last half second of the song is sung an octave higher.
  void SingWithPauses() {
    song_ = {.place = 10 * kSecond, .runs = false, .run = 1};
    recorder_->NewStream(10 * kSecond);
    // Music for the song from 10 s to 15 s, which changes its tone at 14 s.
    Play(4, 44100, 440);
    Play(1, 44100, 700);
    Sing(4, 44100, 3000);
    // A round takes the song on by 0.55 s recorded and 0.45 s paused, so four of them end at 14 s.
    // The 3 kHz voice is what the take must leave out.
    for (int pause = 0; pause < 4; ++pause) {
      song_->runs = true;
      ++song_->run;
      Sing(0.55, 44100);
      recorder_->set_active(false);
      Sing(0.45, 44100, 3000);
      song_->runs = false;
      Sing(0.7, 44100, 3000);
      recorder_->set_active(true);
      Sing(0.3, 44100, 3000);
    }
    song_->runs = true;
    ++song_->run;
    Sing(0.5, 44100, 2000);
  }
  // At -12 dB, in one block.
  void Play(int seconds, int rate, double frequency, int64_t offset = 0) {
    const Samples tone = StereoTone(frequency, rate, seconds * rate, 0.25);
    EXPECT_EQ(recorder_->Receive(tone.data(), seconds * rate, 2, 2, rate, offset), seconds * rate);
  }
  Samples StopAndDecode() {
    recorder_->Stop();
    EXPECT_EQ(failures_, 0);
    return test::SamplesOf(
        test::ReadFile(test::MakeMedia("take.raw", "-i " + path_ + " -f s16le")));
  }
  static double LevelInSecond(Samples take, int second, double frequency) {
    // Cuts the copy at the second's end, so that nothing later is measured; a shorter take gets
    // silence there.
    take.resize((second + 1) * 88200);
    return ToneLevel(take, frequency, 44100, second * 44100);
  }
  // In the fifth of a second from `start` on.
  static double LevelFrom(Samples take, int rate, double start, double frequency) {
    take.resize(2 * static_cast<int>((start + 0.2) * rate));
    return ToneLevel(take, frequency, rate, static_cast<int>(start * rate));
  }
  Samples Voice() {
    std::string wave(VoiceSize(), 0);
    uint32_t read = 0;
    const auto stream = recorder_->GetVoiceStream();
    stream->Seek(0);
    stream->Read(wave.data(), static_cast<uint32_t>(wave.size()), &read);
    return test::SamplesOf(wave.substr(44));
  }
  int64_t VoiceSize() {
    int64_t size = -1;
    if (const auto voice = recorder_->GetVoiceStream()) voice->GetSize(&size);
    return size;
  }

  static constexpr int64_t kSecond = 10'000'000;

  const std::string path_ = test::PathForMedia("take.m4a");
  std::optional<SongTime> song_;  // none plays
  std::atomic<int> failures_{0};
  // Declared last and so destroyed first, while song_ and failures_, which its callbacks use,
  // still exist.
  std::shared_ptr<IMixControl> recorder_;
};

TEST_F(Recorders, RealTimeKeepsAllOfSlowRatesAndDropsBothWhilePaused) {
  song_ = {.place = 0, .runs = true};
  Create<MixControl>();
  Play(2, 22050, 440);
  Sing(2, 16000);
  // Three seconds of pause are more than the two that are kept, so the 700 Hz music is dropped and
  // the take has 2 s and 1 s of voice.
  recorder_->set_active(false);
  Play(3, 44100, 700);
  Sing(3, 16000);
  recorder_->set_active(true);
  const Samples mono(44100, 9999);
  EXPECT_EQ(recorder_->Receive(mono.data(), 44100, 2, 1, 44100, 0), 44100);
  EXPECT_EQ(recorder_->RecordData(mono.data(), 44100, 2, 1, 44100, 0), -1);
  Sing(1, 16000);
  const Samples take = StopAndDecode();
  EXPECT_NEAR(take.size() / 88200.0, 3, 0.05);
  EXPECT_NEAR(LevelInSecond(take, 1, 440), -12, 1.5);
  EXPECT_NEAR(LevelInSecond(take, 1, 1000), -12, 1.5);
  EXPECT_LT(LevelInSecond(take, 2, 700), -60);
  EXPECT_EQ(recorder_->RecordData(mono.data(), 441, 2, 2, 44100, 0), -1);
}

TEST_F(Recorders, RealTimeLetsEitherSideWaitFor15Seconds) {
  Create<MixControl>();
  Play(2, 44100, 700);
  // Of 17 s the ring keeps the last 15 s: the 700 Hz goes, and the voice meets 440 Hz from its
  // start.
  Play(15, 44100, 440);
  Sing(2, 44100);
  Samples take = StopAndDecode();
  EXPECT_LT(LevelInSecond(take, 1, 700), -60);
  EXPECT_NEAR(LevelInSecond(take, 1, 440), -12, 1.5);

  Create<MixControl>();
  Sing(17, 44100);
  // The first 2 s of voice have left the full ring alone, so this second of music falls on the
  // take's third.
  Play(1, 44100, 440);
  take = StopAndDecode();
  EXPECT_NEAR(take.size() / 88200.0, 17, 0.05);
  EXPECT_LT(LevelInSecond(take, 1, 440), -60);
  EXPECT_NEAR(LevelInSecond(take, 2, 440), -12, 1.5);
}

// The music comes before it is heard, the voice when it is sung.
TEST_F(Recorders, RealTimeInMidSongMixesTheVoiceWithWhatTheSingerHears) {
  song_ = {.place = 100 * kSecond, .runs = true};
  Create<MixControl>();
  // Heard from 101 s on, a second after the recording begins; the take's first second has the
  // voice alone.
  Play(1, 44100, 440, kSecond);
  Play(1, 44100, 700, 2 * kSecond);
  Sing(3, 44100);
  const Samples take = StopAndDecode();
  EXPECT_GT(LevelInSecond(take, 1, 440), -20);
  EXPECT_GT(LevelInSecond(take, 2, 700), -15);
  EXPECT_LT(LevelInSecond(take, 0, 440), -60);
}

TEST_F(Recorders, RealTimeKeepsTheSongWholeAndStaysInStepThroughPauses) {
  Create<MixControl>();
  SingWithPauses();
  const Samples take = StopAndDecode();
  EXPECT_NEAR(take.size() / 88200.0, 4.5, 0.05);
  for (const double second : {0, 1, 2, 3}) {
    EXPECT_GT(LevelFrom(take, 44100, second + 0.25, 1000), -25) << second;
    EXPECT_LT(LevelFrom(take, 44100, second + 0.65, 1000), -40) << second;
    EXPECT_GT(LevelFrom(take, 44100, second + 0.65, 440), -15) << second;
  }
  // Of the song's last second.
  EXPECT_LT(LevelFrom(take, 44100, 3.75, 700), -40);
  EXPECT_LT(LevelFrom(take, 44100, 3.75, 2000), -40);
  EXPECT_GT(LevelFrom(take, 44100, 4.05, 700), -15);
  EXPECT_GT(LevelFrom(take, 44100, 4.05, 2000), -15);
}

// The player throws away what it has of the old track, and the other one goes on a little later.
TEST_F(Recorders, RealTimeStaysInStepWhenTheTrackChanges) {
  song_ = {.place = 10 * kSecond, .runs = true, .run = 1};
  Create<MixControl>();
  recorder_->NewStream(10 * kSecond);
  Play(2, 44100, 440);
  Sing(1, 44100);
  recorder_->Flush();
  // The song stands at 11 s, so this tone begins at 1.25 s of the take and the next one at 2.25 s.
  // The gap before it must have nothing left of the 440 Hz.
  Play(1, 44100, 700, kSecond / 4);
  Play(1, 44100, 2000, 5 * kSecond / 4);
  Sing(2, 44100);
  const Samples take = StopAndDecode();
  EXPECT_GT(LevelFrom(take, 44100, 0.75, 440), -20);
  EXPECT_LT(LevelFrom(take, 44100, 1.03, 440), -40);
  EXPECT_LT(LevelFrom(take, 44100, 1.03, 700), -40);
  EXPECT_GT(LevelFrom(take, 44100, 1.3, 700), -20);
  EXPECT_LT(LevelFrom(take, 44100, 2.03, 2000), -40);
  EXPECT_GT(LevelFrom(take, 44100, 2.3, 2000), -20);
}

// As with a mono song, of which no music comes. The voice may be a little ahead of the song.
TEST_F(Recorders, RealTimeGoesOnWithTheVoiceAloneAfterAPause) {
  song_ = {.place = 10 * kSecond, .runs = true, .run = 1};
  Create<MixControl>();
  Sing(1, 44100);
  recorder_->set_active(false);
  // Set back by 20 ms and moved on by 10 ms in the pause, the song stands at 10.99 s when the
  // voice, written up to 11 s, resumes.
  song_->place -= kSecond / 50;
  Sing(0.01, 44100);
  recorder_->set_active(true);
  Sing(1, 44100);
  EXPECT_NEAR(StopAndDecode().size() / 88200.0, 2, 0.05);
}

TEST_F(Recorders, FileModeStaysInStepThroughPauses) {
  Create<FileMixControl>();
  SingWithPauses();
  recorder_->Stop();
  EXPECT_NEAR(recorder_->GetStartTime(), 10 * kSecond, kSecond / 50);
  EXPECT_NEAR(recorder_->GetDuration(), 4.5 * kSecond, kSecond / 50);
  const Samples voice = Voice();
  for (const double second : {0, 1, 2, 3}) {
    EXPECT_GT(LevelFrom(voice, 48000, second + 0.25, 1000), -25) << second;
    EXPECT_LT(LevelFrom(voice, 48000, second + 0.65, 1000), -60) << second;
  }
  EXPECT_LT(LevelFrom(voice, 48000, 3.75, 2000), -60);
  EXPECT_GT(LevelFrom(voice, 48000, 4.05, 2000), -15);
}

TEST_F(Recorders, RealTimeStartsAnewWithoutItsTagAndFailsWhenItCanNot) {
  Create<MixControl>();
  Play(3, 44100, 440);
  Sing(2, 44100);
  recorder_->NewStream(0);
  Sing(1, 44100);
  const Samples take = StopAndDecode();
  EXPECT_NEAR(take.size() / 88200.0, 1, 0.05);
  EXPECT_LT(LevelInSecond(take, 0, 440), -60);
  EXPECT_EQ(test::ReadFile(path_).find("ZenmoK"), std::string::npos);

  Create<MixControl>();
  std::filesystem::remove(path_);
  // A folder under the file's name lets the opening for the new segment fail with EISDIR; Stop
  // waits for that before the folder goes.
  std::filesystem::create_directory(path_);
  recorder_->NewStream(0);
  recorder_->Stop();
  std::filesystem::remove(path_);
  EXPECT_EQ(failures_, 1);
  EXPECT_EQ(recorder_->error(), EISDIR);
}

TEST_F(Recorders, FileModeHoldsTheLastSegmentWithoutDrift) {
  const int others = test::CountNamelessFiles();
  for (int rate : {48000, 44100, 22050}) {
    SCOPED_TRACE(rate);
    Create<FileMixControl>();
    Sing(1, rate);
    recorder_->NewStream(77);
    Sing(10, rate);
    recorder_->Stop();
    EXPECT_EQ(recorder_->GetStartTime(), 77);
    EXPECT_NEAR(recorder_->GetDuration(), 100'000'000, 30'000);  // what the filter holds
    // 10 s of 48,000 frames with 4 bytes each. The tolerance is 150 frames.
    EXPECT_NEAR(VoiceSize(), 44 + 1'920'000, 600);
  }
  EXPECT_EQ(test::CountNamelessFiles(), others + 1);
  recorder_ = nullptr;
  EXPECT_EQ(test::CountNamelessFiles(), others);
}

TEST_F(Recorders, FileModeKeepsTheVoiceBeforeAFailedWrite) {
  Create<FileMixControl>();
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Room for 1 s of voice, 192,044 bytes, but not for the next 10 ms of 1,920 bytes. Only the soft
  // limit is lowered, so that it can be raised again.
  const rlimit small{193'000, before.rlim_max};
  // The signal would end the process; ignored, it leaves the write to fail with EFBIG.
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  Sing(2, 48000);
  // After the failure this must not clear the voice or move its start.
  recorder_->NewStream(77);
  recorder_->Stop();
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(failures_, 1);
  EXPECT_EQ(recorder_->error(), EFBIG);
  EXPECT_EQ(recorder_->GetStartTime(), 0);
  EXPECT_EQ(recorder_->GetDuration(), 10'000'000);
  EXPECT_EQ(VoiceSize(), 44 + 192'000);
}

TEST_F(Recorders, FileModeFailsToStartWithoutItsFile) {
  const char* const folder = getenv("TMPDIR");
  // Copied, since setenv may invalidate what getenv returned.
  const std::string before = folder ? folder : "/tmp";
  setenv("TMPDIR", "/no/such/folder", 1);
  EXPECT_FALSE(FileMixControl::Create(
      L"take.m4a", [] { return std::nullopt; }, [] {}));
  EXPECT_EQ(errno, ENOENT);
  setenv("TMPDIR", before.c_str(), 1);
}

}  // namespace
}  // namespace playcore
