// Recordings of a singer, through the built library.
#include "platform/base/waitable_event.h"
#include "playcore/audio/testing/test_tones.h"
#include "playcore/include/older_player.h"
#include "tests/playcore/singing/singing_host.h"

namespace {

using namespace test;
using playcore::ToneLevel;

// How late a command may be carried out on a busy machine, in seconds.
constexpr double kLateness = 2;

double Seconds(int64_t time) { return 1.0 * time / kUnitsPerSecond; }

// 1 kHz at -12 dB, from a mono microphone of 16,000 Hz.
void SetToneMicrophone() {
  // An amplitude of 0.25 is 20 * log10(0.25) = -12.04 dB, the level expected of the voice once its
  // rise is over.
  const Samples stereo = playcore::StereoTone(1000, 16000, 60 * 16000, 0.25);
  Samples mono(stereo.size() / 2);
  for (size_t i = 0; i < mono.size(); ++i) mono[i] = stereo[2 * i];
  SetMicrophone(16000, mono);
}

// An M4A file as ffmpeg reads it.
struct Take {
  Take(const std::string& path, int rate)
      : rate(rate), samples(SamplesOf(DecodeByFfmpeg(path, "s16le"))) {
    const std::string report = PathForMedia("probe.txt");
    EXPECT_EQ(system(("ffprobe -hide_banner '" + path + "' 2>'" + report + "'").c_str()), 0);
    description = ReadFile(report);
    EXPECT_TRUE(Has("Audio: aac") && Has(std::to_string(rate) + " Hz, stereo")) << description;
  }

  bool Has(const std::string& text) const { return description.find(text) != std::string::npos; }
  double seconds() const { return samples.size() / 2.0 / rate; }
  // In decibels, of the fifth of a second from `start` on.
  double Level(double frequency, double start) const {
    Samples head = samples;
    // Cuts the copy at the end of the fifth: with 48,000 Hz and a start of 1 s that is frame
    // 57,600. A shorter take gets silence appended and so a lower level.
    head.resize(2 * static_cast<int>((start + 0.2) * rate));
    return ToneLevel(head, frequency, rate, static_cast<int>(start * rate));
  }

  const int rate;
  const Samples samples;
  std::string description;
};

struct JobEvents : zenmo::Implements<IMixStreamEvents> {
  void OnError() override { ended.Signal(); }
  // `finished` is set before the signal, so whoever wakes from the wait sees it; after an error it
  // stays false.
  void OnFinish() override { finished = true, ended.Signal(); }
  void OnProgress(float) override {}
  bool finished = false;
  base::WaitableEvent ended{true, false};
};

using SingerRecording = SingingHost;

TEST_F(SingerRecording, KeepsTheVoiceWithItsPlaceInTheSongForAMix) {
  // A sawtooth of 1 kHz whose teeth rise and fall by one: no block is like its neighbour.
  Samples microphone(90 * 48000);
  for (size_t i = 0; i < microphone.size(); ++i) microphone[i] = i % 48 * 200 + i / 48 % 997;
  SetMicrophone(48000, microphone);
  scoped_refptr<IMixStream> mix;
  // Singer calls this before it queues the event, so `mix` is set when Record returns; it also
  // shows that the voice can be had as early as "state 2".
  singer_->on_event = [&](const std::string& event) {
    if (event == "state 2") mix = MixStream();
  };
  StartSinging();
  PlaySong();
  // Both are read before the recording starts: the voice can't begin much before this position,
  // nor be longer than the microphone time from here on.
  const double position = WaitForPosition(2), sung = singer_->SecondsSung();
  Record(5, /*real_time=*/false);
  ASSERT_TRUE(mix);
  const double start = Seconds(mix->GetVoiceStart()), end = Seconds(mix->GetVoiceEnd());
  RecordProperty("start", std::to_string(start));
  RecordProperty("end", std::to_string(end));
  EXPECT_GE(start, position - 0.2);
  EXPECT_LT(start, position + kLateness);
  EXPECT_GT(end - start, 5 - kLateness);
  EXPECT_LE(end - start, singer_->SecondsSung() - sung + 0.02);

  const std::string wave = VoiceOf(mix.get());
  // 48000 frames of 4 bytes make 192000 bytes a second; the cut below drops the header and the
  // first second, in which the voice still rises.
  ASSERT_GT(wave.size(), 2 * 192000u);
  EXPECT_TRUE(wave == PlainWave(48000, 2, 16, wave.substr(44)));
  EXPECT_NEAR((wave.size() - 44) / 192000.0, end - start, 1e-6);
  const Samples voice = SamplesOf(wave.substr(44 + 192000));
  Samples left;
  for (size_t i = 0; i < voice.size(); i += 2) left.push_back(voice[i]);
  // Past the rise the samples are the microphone's own, so one unbroken match rules out gaps and
  // changes of level.
  EXPECT_FALSE(std::ranges::search(microphone, left).empty());
  EXPECT_EQ(CountVoices(), 1);

  const auto job = zenmo::Make<JobEvents>();
  ASSERT_TRUE(mix->MixStreamToFile(OpenFile(song_).get(), nullptr, job.get()));
  job->ended.Wait();
  ASSERT_TRUE(job->finished);
  const Take take(take_, 48000);
  // The mix begins with the song and not with the voice, so it lasts until `end`. The voice starts
  // at 1.8 s at the earliest, so the fifth measured at 1 s has the song alone.
  EXPECT_NEAR(take.seconds(), end, 0.2);
  EXPECT_NEAR(take.Level(440, 1), -12, 1);
  EXPECT_LT(take.Level(1000, 1), -60);
  EXPECT_GT(take.Level(440, start + 2), -16);
  EXPECT_GT(take.Level(1000, start + 2), -26);

  // The song has played on meanwhile, on a busy machine even beyond this place.
  player_->Pause();
  player_->Seek(20 * kUnitsPerSecond);
  player_->Play();
  Record(kLateness, /*real_time=*/false);
  RecordProperty("second start", std::to_string(Seconds(mix->GetVoiceStart())));
  EXPECT_GE(Seconds(mix->GetVoiceStart()), 20);
  EXPECT_LT(Seconds(mix->GetVoiceStart()), 20 + kLateness);

  // The mix outlives the player and the controller: the voice can still be read, and its file goes
  // once the references to it are gone.
  singing_ = nullptr;
  player_ = nullptr;
  EXPECT_GT(VoiceOf(mix.get()).size(), 44u);
  mix = nullptr;
  // The first voice goes with its job's thread.
  EXPECT_TRUE(Eventually([this] { return CountVoices() == 0; }));
}

TEST_F(SingerRecording, MixesInRealTimeAtThePlayersVolume) {
  SetToneMicrophone();
  const std::string at_state_2 = PathForMedia("at_state_2.m4a");
  // The copy is made inside the event, so it shows that the file is complete by then.
  singer_->on_event = [&](const std::string& event) {
    if (event == "state 2") WriteFile("at_state_2.m4a", ReadFile(take_));
  };
  StartSinging();
  PlaySong();
  player_->SetVolume(50);
  WaitForPosition(1);
  const double sung = singer_->SecondsSung();
  Record(5, /*real_time=*/true);
  const double longest = singer_->SecondsSung() - sung;
  EXPECT_FALSE(MixStream());

  const Take take(at_state_2, 44100);
  RecordProperty("seconds", std::to_string(take.seconds()));
  EXPECT_GT(take.seconds(), 4.95);
  EXPECT_LT(take.seconds(), longest + 0.1);
  // Volume 50 halves the song, -12 - 6 = -18 dB, and leaves the voice as it is.
  EXPECT_NEAR(take.Level(440, 2), -18, 2);
  EXPECT_NEAR(take.Level(1000, 2), -12, 2);
  EXPECT_TRUE(take.Has("FROM") && take.Has(": ZenmoK歌")) << take.description;
}

TEST_F(SingerRecording, WithoutASongHoldsTheVoiceAlsoWhenThePlayerGoes) {
  SetToneMicrophone();
  StartSinging();
  singer_->Sing(1.1);
  StartRecording(take_, /*real_time=*/true);
  ASSERT_EQ(singer_->Next(1), Events{"state 1"});
  singer_->Sing(1.5);
  // No StopRecoder comes first: letting go of the player has to finish the file, and tells the
  // sink nothing.
  singing_ = nullptr;
  player_ = nullptr;
  EXPECT_FALSE(singer_->HasEvents());
  const Take take(take_, 44100);
  // 0.4 to 0.6 s is the middle of the one-second rise, where the voice has about half its
  // amplitude, 6 dB less.
  EXPECT_NEAR(take.Level(1000, 0.4), -18, 1);
  EXPECT_NEAR(take.Level(1000, 1.1), -12, 0.5);
}

TEST_F(SingerRecording, TellsOfFilesThatCanNotBeWritten) {
  SetToneMicrophone();
  StartSinging();
  StartRecording(PathForMedia("missing/take.m4a"), /*real_time=*/true);
  EXPECT_EQ(singer_->Next(1), Events{"record error " + std::to_string(ENOENT)});

  PlaySong();
  // /dev/full can be opened but refuses writes, so the recording starts, fails and ends by itself,
  // while the missing folder above fails before "state 1".
  StartRecording("/dev/full", /*real_time=*/true);
  const Events events = singer_->Next(3);
  ASSERT_EQ(events.size(), 3u);
  EXPECT_EQ(events[0], "state 1");
  EXPECT_TRUE(events[1].starts_with("record error") && events[1] != "record error 0") << events[1];
  EXPECT_EQ(events[2], "state 2");
  singing_->StopRecoder();
  EXPECT_FALSE(MixStream());
  EXPECT_FALSE(singer_->HasEvents());
}

TEST_F(SingerRecording, TheOlderPlayerRecordsAndPauses) {
  scoped_refptr<ICorePlayer> older;
  PlayCore().Get<decltype(CreateCorePlayer)>("CreateCorePlayer")(older.Receive(), nullptr);
  singing_ = zenmo::Query<ISingingControl>(older);
  SetToneMicrophone();
  StartSinging();
  StartRecording(take_, /*real_time=*/false);
  singing_->PauseRecording();
  // Waits until the pause is in force, so the two seconds sung next aren't recorded.
  MixStream();
  singer_->Sing(kLateness);
  const double sung = singer_->SecondsSung();
  singing_->ResumeRecording();
  MixStream();
  singer_->Sing(0.3);
  singing_->StopRecoder();
  const scoped_refptr<IMixStream> mix = MixStream();
  ASSERT_TRUE(mix);
  EXPECT_GT(Seconds(mix->GetVoiceEnd()), 0.25);
  // Had the pause counted, the end would be about two seconds later, beyond the one second
  // allowed.
  EXPECT_LT(Seconds(mix->GetVoiceEnd()), singer_->SecondsSung() - sung + kLateness / 2);
}

}  // namespace
