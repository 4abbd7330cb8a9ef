/*
 * Runs whole mix jobs on generated media, has the written file decoded to samples, and measures
 * how loud known tones are at given times. The song is a 440 Hz tone and the voice one of 1 kHz,
 * so their levels tell where each sounds. Events records what the host hears, and its hooks let a
 * test block, cancel or release inside an event. The fixture also waits for the voice to be
 * destroyed, which proves that no job keeps the mix stream alive.
 */
#include "playcore/engine/mixing/mix_stream.h"

#include <gtest/gtest.h>

#include <condition_variable>
#include <filesystem>
#include <functional>
#include <future>
#include <mutex>

#include "platform/base/encodings.h"
#include "platform/base/thread.h"
#include "platform/base/waitable_event.h"
#include "platform/graph/media_time.h"
#include "playcore/audio/asp_manager.h"
#include "playcore/audio/mixing/testing/mix_sounds.h"
#include "playcore/audio/testing/test_tones.h"
#include "playcore/common/structured_exception.h"
#include "playcore/include/core_player.h"
#include "playcore/include/encoder_wrapper.h"
#include "playcore/sources/file_stream.h"
#include "playcore/sources/memory_stream.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

using test::MakeMedia;
using test::PathForMedia;
using test::SamplesOf;
using Samples = std::vector<int16_t>;

constexpr auto kPatience = std::chrono::seconds(60);

scoped_refptr<FileStream> Open(const std::string& path) {
  return FileStream::Open(base::FilePath::FromUTF8(path));
}

// Ten seconds of 440 Hz, as 880 * PI * t is 2 * PI * 440 * t. A fifth of full scale is -14 dB. The
// song is longer than the voice needs, so the job has to stop it.
std::string Song(const std::string& name = "song.mp3",
                 const std::string& options = "-af 'pan=stereo|c0=c0|c1=c0'") {
  return MakeMedia(name, "-f lavfi -i 'aevalsrc=sin(880*PI*t)/5:d=10' " + options);
}

class Events : public zenmo::Implements<IMixStreamEvents> {
 public:
  void OnError() override { End("error"); }
  void OnFinish() override { End("finish"); }
  void OnProgress(float progress) override {
    // Runs before the lock is taken, so a hook may block for long without holding up WaitForEnd.
    // Hooks are to be set before the job starts, because the runner's thread reads them without a
    // lock.
    if (in_progress) in_progress();
    std::lock_guard hold(mutex_);
    // Progress may not follow an end.
    EXPECT_EQ(ends_, "");
    progress_.push_back(progress);
  }

  // All ends so far, once there is one.
  std::string WaitForEnd() {
    // After a minute without an end the answer is empty, and the comparison in the test fails.
    std::unique_lock hold(mutex_);
    changed_.wait_for(hold, kPatience, [this] { return !ends_.empty(); });
    return ends_;
  }
  // When no more events can come.
  const std::string& ends() const { return ends_; }
  const std::vector<float>& progress() const { return progress_; }

  std::function<void()> in_progress = {};
  std::function<void()> in_end = {};

 private:
  void End(const char* how) {
    EXPECT_EQ(base::CurrentThreadName(), "MixStream");
    // Before the end is recorded, so that WaitForEnd returns after the hook has finished with the
    // test's locals.
    if (in_end) in_end();
    std::lock_guard hold(mutex_);
    // Appended, so that a second end shows up as "errorerror" or the like.
    ends_ += how;
    changed_.notify_all();
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::string ends_;
  std::vector<float> progress_;
};

// The voice is 3 s of 1 kHz, from 2 s on.
class MixStreamTest : public testing::Test {
 protected:
  struct Voice : MemoryStream {
    using MemoryStream::MemoryStream;
    // The future shares the promise's state and stays valid after the stream is gone.
    ~Voice() override { gone.set_value(); }
    std::promise<void> gone;
  };

  MixStreamTest() {
    // A file left by an earlier run could otherwise pass for the result of this one.
    std::filesystem::remove(path_);
    auto voice = zenmo::Make<Voice>(voice_.data(), voice_.size());
    voice_gone_ = voice->gone.get_future();
    mix_ = zenmo::Make<MixStream>(voice, 2 * kUnitsPerSecond, base::UTF8ToWide(path_),
                                  3 * kUnitsPerSecond);
  }
  // Waits before voice_ is destroyed, whose bytes the stream was made from. A test may have called
  // Release already; waiting on a ready future again returns at once.
  ~MixStreamTest() override { Release(); }

  // Nothing may keep the mix stream, and so its voice, alive.
  void Release() {
    // A running job has its own reference, so the wait below lasts until that job is over.
    mix_ = nullptr;
    EXPECT_EQ(voice_gone_.wait_for(kPatience), std::future_status::ready);
  }

  scoped_refptr<Events> Start(ISourceStream* music, scoped_refptr<Events> events = nullptr) {
    if (!events) events = zenmo::Make<Events>();
    EXPECT_TRUE(mix_->MixStreamToFile(music, nullptr, events.get()));
    return events;
  }
  // What ffmpeg reads in the file of a job.
  Samples Mix(const std::string& song) {
    // The opened stream is a temporary that lasts until the end of this expression; the request
    // holds a reference of its own for the job.
    EXPECT_EQ(Start(Open(song).get())->WaitForEnd(), "finish");
    return Written();
  }
  Samples Written() {
    return SamplesOf(test::ReadFile(MakeMedia("mix.raw", "-i '" + path_ + "' -f s16le")));
  }

  // 144,000 frames at 48000 Hz are the 3 s.
  const std::string voice_ =
      test::PlainWave(48000, 2, 16, test::PcmBytes(StereoTone(1000, 48000, 144'000, 0.2)));
  const std::string path_ = PathForMedia("mix.m4a");
  std::future<void> voice_gone_;
  scoped_refptr<IMixStream> mix_;
};

// 48000 frames of two samples a second: 480,000 samples are 5 s.
double Seconds(const Samples& mix) { return mix.size() / 96000.0; }

// In dB; both tones are made with -14.
double LevelAt(const Samples& sound, double frequency, double from, double length,
               int channel = 0) {
  // Doubling after the cut to whole frames keeps the index even, so that adding the channel lands
  // on the right side: 0.5 s on channel 1 begins at sample 48,001.
  const size_t first = 2 * static_cast<size_t>(from * 48000) + channel;
  const size_t last = std::min(first + 2 * static_cast<size_t>(length * 48000), sound.size());
  // Past the end of the sound counts as silence.
  if (first >= last) return -200;
  return ToneLevel({sound.begin() + first, sound.begin() + last}, frequency, 48000, 0);
}

// Slides a window of 20 ms in steps of 5 ms. A window half filled with the voice has half the
// amplitude, 6 dB below -14, and so reaches -20 when the voice begins in its middle; hence the 10
// ms at the end. For a voice at 2 s, the window from 1.99 s gives 2.
double VoiceStart(const Samples& mix) {
  double time = 0;
  while (time < Seconds(mix) && LevelAt(mix, 1000, time, 0.02) < -20) time += 0.005;
  return time + 0.01;
}

TEST_F(MixStreamTest, WritesTheSongUpToTheEndOfTheVoice) {
  const scoped_refptr<Events> events = Start(Open(Song()).get());
  events->WaitForEnd();
  // After this no event can come, so ends() and progress() may be read without the lock.
  Release();
  EXPECT_EQ(events->ends(), "finish");
  ASSERT_GT(events->progress().size(), 10u);
  EXPECT_TRUE(std::ranges::is_sorted(events->progress()));
  EXPECT_NEAR(events->progress().front(), 0.01, 0.01);
  EXPECT_NEAR(events->progress().back(), 0.995, 0.0051);

  const std::string format =
      test::ReadFile(MakeMedia("mix.txt", "-i '" + path_ + "' -c copy -f framecrc"));
  for (const char* line : {"#codec_id 0: aac", "#sample_rate 0: 48000", " 0: stereo"}) {
    EXPECT_NE(format.find(line), std::string::npos) << line;
  }
  const Samples mix = Written();
  // The song has 10 s, but the voice ends at 2 + 3.
  EXPECT_NEAR(Seconds(mix), 5, 0.1);
  EXPECT_NEAR(VoiceStart(mix), 2, 0.03);
  EXPECT_NEAR(LevelAt(mix, 440, 0.5, 1), -14, 1);
  EXPECT_NEAR(LevelAt(mix, 1000, 4.5, 0.45), -14, 1.5);
}

TEST_F(MixStreamTest, MovesTheVoiceByItsOffset) {
  const std::string song = Song();
  EXPECT_TRUE(mix_->SetVoiceOffset(500));
  // The offset moves the start and not this end, which is why the second mix below still lasts 5
  // s.
  EXPECT_EQ(mix_->GetVoiceEnd(), 5 * kUnitsPerSecond);
  Samples mix = Mix(song);
  EXPECT_NEAR(VoiceStart(mix), 2.5, 0.03);
  EXPECT_NEAR(Seconds(mix), 5.5, 0.1);

  mix_->SetVoiceOffset(-500);
  mix = Mix(song);
  EXPECT_NEAR(VoiceStart(mix), 1.5, 0.03);
  EXPECT_NEAR(Seconds(mix), 5, 0.1);
}

// Beside the picture, silence was heard there.
TEST_F(MixStreamTest, KeepsTheVoiceInItsPlaceBehindAGapInAFilm) {
  const std::string whole = MakeMedia(
      "whole.mkv",
      "-f lavfi -i color=black:s=64x48:r=25:d=8 -f lavfi -i "
      "'aevalsrc=sin(880*PI*t)/5*lt(t\\,2)+sin(1760*PI*t)/5*gte(t\\,2):c=stereo:s=48000:d=8' "
      "-pix_fmt yuv420p -c:v libx264 -c:a aac");
  // Drops the sound packets from 1 s to 3 s. If the blocks were simply joined, the 880 Hz from
  // behind the gap would already sound at 1 s.
  const Samples mix = Mix(MakeMedia(
      "film.mkv", "-i " + whole + " -c copy -bsf:a \"noise=drop='between(pts*tb,1,3)'\""));
  EXPECT_NEAR(Seconds(mix), 5, 0.1);
  EXPECT_NEAR(LevelAt(mix, 440, 0.1, 0.8), -14, 1);
  EXPECT_LT(LevelAt(mix, 880, 1.1, 1.8), -50);
  EXPECT_NEAR(LevelAt(mix, 880, 3.1, 1.8), -14, 1);
}

// A pitch of 100 raises the song by an octave, from 440 to 880 Hz, without changing its speed, so
// the voice still begins at 2 s.
TEST_F(MixStreamTest, ShiftsTheMusicAndNotTheVoice) {
  mix_->SetPitch(100);
  const Samples mix = Mix(Song());
  EXPECT_NEAR(LevelAt(mix, 880, 3, 0.5), -14, 1.5);
  EXPECT_NEAR(LevelAt(mix, 1000, 3, 0.5), -14, 1.5);
  EXPECT_LT(LevelAt(mix, 440, 3, 0.5), -50);
  EXPECT_NEAR(VoiceStart(mix), 2, 0.03);
}

TEST_F(MixStreamTest, SoundsAMonoSongOnBothSides) {
  for (const char* name : {"mono.wav", "mono.flac"}) {
    // These options replace the default ones that make the song stereo.
    const Samples mix = Mix(Song(name, "-ar 22050"));
    for (int channel : {0, 1}) EXPECT_NEAR(LevelAt(mix, 440, 0.5, 1, channel), -14, 1) << name;
  }
}

TEST_F(MixStreamTest, EndsEachFailureInOneError) {
  const std::string song = Song();
  const std::string two_tracks = MakeMedia("two.mkv", "-i '" + song + "' -map 0 -map 0 -c copy");
  // One mix stream takes the cases in turn, so a failed job mustn't spoil the next. /dev/full
  // opens like a file but refuses what is written to it.
  const struct {
    const char* what;
    std::string music, output;
  } cases[] = {
      {"text", test::WriteFile("song.txt", std::string(5000, 'a')), path_},
      {"no music", "", path_},
      {"floats", Song("floats.wav", "-c pcm_f32le"), path_},
      {"two streams", two_tracks, path_},
      {"no folder", song, PathForMedia("nowhere/mix.m4a")},
      {"no path", song, ""},
      {"full disk", song, "/dev/full"},
      {"a rate that can't be converted", Song("slow.wav", "-ar 100"), PathForMedia("empty.m4a")},
      {"the same from the codec pack", Song("slow.flac", "-ar 100"), PathForMedia("empty.m4a")},
  };
  std::vector<scoped_refptr<Events>> jobs;
  for (const auto& c : cases) {
    mix_->SetOutputPath(base::UTF8ToWide(c.output).c_str());
    jobs.push_back(Start(Open(c.music).get()));
    EXPECT_EQ(jobs.back()->WaitForEnd(), "error") << c.what;
  }
  Release();
  // Looked at again after Release: the sink may hear of one failure several times, and a second
  // end could have come after the first wait.
  for (const auto& job : jobs) EXPECT_EQ(job->ends(), "error");
  EXPECT_FALSE(std::filesystem::exists(path_));
}

// No block reaches the writer, and neither does the end of the stream.
TEST_F(MixStreamTest, EndsInAnErrorWhenTheHostsEffectsFault) {
  struct Faulty : zenmo::Implements<IExternalDSPSet> {
    bool Flush() override { return true; }
    bool Process(void*, int, void*, int*, int, int, int, int) override {
      throw StructuredException({}, {});
    }
  };
  // The manager is shared beyond this test, so the effects are taken out again below, after
  // Release has seen the job's end.
  const scoped_refptr<ASPManager> manager = GetASPManager();
  manager->SetExternalDSP(zenmo::Make<Faulty>().get());
  const scoped_refptr<Events> events = Start(Open(Song()).get());
  events->WaitForEnd();
  Release();
  manager->SetExternalDSP(nullptr);
  EXPECT_EQ(events->ends(), "error");
}

TEST_F(MixStreamTest, EndsInAnErrorWhenTheMusicCannotBeReadOn) {
  // The third second lies on a bad part of the disk.
  struct Damaged : MemoryStream {
    using MemoryStream::MemoryStream;
    HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
      int64_t position = 0;
      GetPosition(&position);
      // Reads that touch the span from 400,000 to 500,000 fail, about 2.3 s to 2.8 s at 176,400
      // bytes a second. Later ones work, so this is a failed read and not the end of the data.
      if (position + length < 400'000 || position > 500'000)
        return MemoryStream::Read(buffer, length, read);
      *read = 0;
      return E_FAIL;
    }
  };
  const std::string song = test::ReadFile(Song("song.wav"));
  // The writer may finish its shortened file normally; EndJob turns that finish into an error
  // because the source's last read failed.
  EXPECT_EQ(Start(zenmo::Make<Damaged>(song.data(), song.size()).get())->WaitForEnd(), "error");
}

TEST_F(MixStreamTest, ReplacesAJobThatRuns) {
  const scoped_refptr<FileStream> song = Open(Song());
  // The job has to lift this abort before it can read the song.
  song->Abort();
  // The first job has written something; the second is replaced at once.
  auto first = zenmo::Make<Events>();
  base::WaitableEvent runs(true, false), replaced(true, false);
  // Holds the runner's thread inside the first job's event, so both later starts queue up behind
  // it. When the second one's turn comes, the wanted number is already 3 and it isn't built. Both
  // events stay signalled, so another call wouldn't block.
  first->in_progress = [&] { runs.Signal(), replaced.Wait(); };
  Start(song.get(), first);
  runs.Wait();
  const scoped_refptr<Events> second = Start(song.get());
  const scoped_refptr<Events> third = Start(song.get());
  replaced.Signal();
  third->WaitForEnd();
  Release();
  // The event under way is completed; later ones of that job are dropped by its number.
  EXPECT_EQ(first->progress().size(), 1u);
  EXPECT_EQ(first->ends() + second->ends(), "");
  EXPECT_EQ(third->ends(), "finish");
  EXPECT_NEAR(Seconds(Written()), 5, 0.1);
}

TEST_F(MixStreamTest, SaysNothingOfACancelledJob) {
  // There is no thread before the first job, and so nothing to cancel.
  EXPECT_FALSE(mix_->CancelMix());
  auto events = zenmo::Make<Events>();
  // A plain pointer: the job keeps the stream alive during its events, while a reference in the
  // hook would last as long as `events` and make Release wait in vain.
  events->in_progress = [mix = mix_.get()] { EXPECT_TRUE(mix->CancelMix()); };
  Start(Open(Song()).get(), events);
  Release();
  EXPECT_EQ(events->progress().size(), 1u);
  EXPECT_EQ(events->ends(), "");
}

TEST_F(MixStreamTest, FinishesWhenReleasedInsideAnEvent) {
  auto events = zenmo::Make<Events>();
  // The hook drops its reference at the first progress and Release drops the test's, so the job's
  // own is left to carry the mix to its end.
  events->in_progress = [held = mix_]() mutable { held = nullptr; };
  Start(Open(Song()).get(), events);
  Release();
  // EndJob frees the job before it tells the host, so the voice can be gone before this event has
  // come.
  EXPECT_EQ(events->WaitForEnd(), "finish");
  EXPECT_NEAR(Seconds(Written()), 5, 0.1);
}

TEST_F(MixStreamTest, MayLoseItsLastReferenceInsideItsLastEvent) {
  auto events = zenmo::Make<Events>();
  base::WaitableEvent released(true, false);
  // The job is freed before its last event, and the test lets go of mix_ before it signals. The
  // reference in the hook is then the last one, and the stream is destroyed on the runner's thread
  // inside the event.
  events->in_end = [&, held = mix_]() mutable { released.Wait(), held = nullptr; };
  Start(nullptr, events);
  mix_ = nullptr;
  released.Signal();
  EXPECT_EQ(events->WaitForEnd(), "error");
}

TEST_F(MixStreamTest, KeepsItsSettingsWithinTheirRanges) {
  EXPECT_TRUE(mix_->SetVoiceVolume(150));
  EXPECT_TRUE(mix_->SetMusicVolume(-5));
  EXPECT_TRUE(mix_->SetVoiceOffset(INT32_MIN));
  EXPECT_EQ(mix_->GetVoiceVolume(), 100);
  EXPECT_EQ(mix_->GetMusicVolume(), 0);
  // The product needs 64 bits; the start then lies far before the song.
  EXPECT_EQ(mix_->GetVoiceStart(), 20'000'000 + int64_t{INT32_MIN} * 10'000);
  EXPECT_FALSE(mix_->SetOutputPath(nullptr));

  // Without a voice the setters refuse, whatever the value.
  auto mute = zenmo::Make<MixStream>(nullptr, 0, L"", 0);
  scoped_refptr<ISourceStream> voice;
  EXPECT_FALSE(mute->GetVoiceStream(voice.Receive()));
  EXPECT_FALSE(mute->SetVoiceOffset(1) || mute->SetVoiceVolume(1) || mute->SetMusicVolume(1));
}

// Hears how far a recording has come.
class RecordingProgress : public zenmo::Implements<IAsyncEventSink> {
 public:
  HRESULT OnEvent(IAsyncEvent* event) override {
    std::lock_guard hold(mutex_);
    event->GetTime(&time_);
    changed_.notify_all();
    return S_OK;
  }
  // Until so much more is recorded; answers how much there was before, in seconds.
  double WaitForMore(double seconds) {
    std::unique_lock hold(mutex_);
    // Taken on entry, so the answer marks a point from which at least `seconds` more have been
    // recorded on return.
    const int64_t before = time_;
    EXPECT_TRUE(changed_.wait_for(hold, kPatience,
                                  [&] { return time_ >= before + seconds * kUnitsPerSecond; }));
    return static_cast<double>(before) / kUnitsPerSecond;
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  int64_t time_ = 0;
};

// The song at 3 kHz is recorded with the equaliser at -12 in its bands. While the job mixes, the
// effects belong to it, so the recording has the plain song for that time and the equalised one
// before and after.
TEST_F(MixStreamTest, BorrowsTheEqualiserOfASongThatPlaysAndIsRecorded) {
  const std::string job_song = Song();
  const std::string song =
      MakeMedia("long.wav", "-f lavfi -i 'aevalsrc=sin(6000*PI*t)/5:s=48000:d=100' -ac 2");
  const std::string recording = PathForMedia("recording.wav");
  scoped_refptr<ICorePlayer2> player;
  CreatePlayer2(player.Receive(), nullptr, nullptr);
  GetASPManager()->SetEqualizerEnabled(true);
  for (int band = 0; band < 31; ++band) GetASPManager()->SetEqualizerBand(band, -12);
  auto recorded = zenmo::Make<RecordingProgress>();
  player->StartRecording(base::UTF8ToWide(recording).c_str(), 0, recorded.get(), kWaveFile, 1);
  player->OpenStream(Open(song).get(), nullptr, nullptr);
  player->Play();
  recorded->WaitForMore(0.4);

  auto events = zenmo::Make<Events>();
  double during = -1;
  // Measures once, at the first progress. Blocking here keeps the runner from freeing the job, so
  // the effects stay borrowed while 0.4 s more are recorded, even if the graph has finished.
  events->in_progress = [&] { during = during < 0 ? recorded->WaitForMore(0.4) : during; };
  ASSERT_EQ(Start(Open(job_song).get(), events)->WaitForEnd(), "finish");
  const double after = recorded->WaitForMore(0.4);
  player->StopRecording(1);
  player = nullptr;

  const Samples original =
      SamplesOf(test::ReadFile(MakeMedia("long.raw", "-i '" + song + "' -f s16le")));
  // Skips the 44 bytes of the wave header.
  const Samples heard = SamplesOf(test::ReadFile(recording).substr(44));
  const double plain = LevelAt(original, 3000, 0, 0.2);
  const double equalised = LevelAt(heard, 3000, 0.1, 0.2);
  EXPECT_LT(equalised, plain - 3);
  EXPECT_NEAR(LevelAt(heard, 3000, after + 0.1, 0.2), equalised, 0.1);
  const size_t at = 2 * static_cast<size_t>((during + 0.1) * 48000);
  // Sample for sample the original, as no effect touches it now. 20,000 samples are 0.21 s, which
  // with the 0.1 s before them stay within the 0.4 s.
  EXPECT_TRUE(std::equal(&heard[at], &heard[at + 20'000], &original[at]));
  // Overlapping windows over the whole recording: the song has no gap where the effects change
  // hands, and nothing of the job's 440 Hz gets into it.
  for (double time = 0; time + 0.05 < Seconds(heard); time += 0.025) {
    EXPECT_GT(LevelAt(heard, 3000, time, 0.05), equalised - 6) << time;
    EXPECT_LT(LevelAt(heard, 440, time, 0.05), -45) << time;
  }
  // The job's song is made at -14, so a lower level shows that the equaliser worked on the mix.
  EXPECT_LT(LevelAt(Written(), 440, 0.5, 1), -17);
}

}  // namespace
}  // namespace playcore
