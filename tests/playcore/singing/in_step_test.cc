// A singer who hears the song through a real sound server, and sings what he hears.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "dsp/include/external_dsp_set.h"
#include "platform/base/encodings.h"
#include "platform/base/waitable_event.h"
#include "playcore/include/mix_stream.h"
#include "tests/playcore/singing/singer.h"
#include "tests/playcore/streaming/streaming_host.h"
#include "tests/support/servers/pipewire.h"

namespace {

using namespace test;

// Plays a noise song into a PipeWire sink and records that same sink as the microphone, so the
// voice in the take is the song as it came out. SideSwapper makes the two separable: the take has
// the song on the left and the heard one on the right, and VoiceDelays finds by correlation how
// far the right lags. The test runs this twice, with the take written while singing and with a mix
// job afterwards, through a late start, four pauses and a download held back halfway.
constexpr int kRate = 4000;  // enough to tell times

// The song has noise on the left side, and this moves it to the right one. Recordings take the
// song from before the effects: they have it on the left, and the voice on the right.
struct SideSwapper : zenmo::Implements<IExternalDSPSet> {
  bool Flush() override { return true; }
  bool Process(void* input, int size, void* output, int* output_size, int, int, int, int) override {
    const auto* from = static_cast<const int16_t*>(input);
    auto* to = static_cast<int16_t*>(output);
    for (int i = 0; i + 1 < size / 2; i += 2) {
      const int16_t left = from[i];
      to[i] = from[i + 1];
      to[i + 1] = left;
    }
    *output_size = size;
    return true;
  }
};

struct JobEvents : zenmo::Implements<IMixStreamEvents> {
  void OnError() override { ended.Signal(); }
  void OnFinish() override { ended.Signal(); }
  void OnProgress(float) override {}
  base::WaitableEvent ended{true, false};
};

// By how many seconds the right side is behind the left one, for each stretch of the take in
// which both are heard.
std::vector<double> VoiceDelays(const std::string& take) {
  const Samples stereo = SamplesOf(ReadFile(
      MakeMedia("take.raw", "-i " + take + " -ar " + std::to_string(kRate) + " -f s16le")));
  const int frames = static_cast<int>(stereo.size() / 2);
  constexpr int kLength = 2 * kRate / 5, kFarthest = kRate / 2, kPart = kRate / 50;
  const auto is_heard = [&](int begin, int side) {
    for (int part = begin; part < begin + kLength; part += kPart) {
      int64_t sum = 0;
      for (int i = part; i < part + kPart; ++i) sum += std::abs(stereo[2 * i + side]);
      // A mean below 300 in a single 20 ms part rules out the whole stretch, so a short dropout
      // can't pass for a delay.
      if (sum < 300 * kPart) return false;
    }
    return true;
  };
  std::vector<double> delays;
  // The margin of kFarthest on both sides keeps i - shift inside the take: the first stretch reads
  // from frame 2000 - 1999 = 1 on. Stretches overlap by half.
  for (int begin = kFarthest; begin + kLength + kFarthest < frames; begin += kLength / 2) {
    if (!is_heard(begin, 0) || !is_heard(begin, 1)) continue;
    double best = 0;
    int delay = 0;
    for (int shift = -kFarthest; shift < kFarthest; ++shift) {
      double sum = 0;
      for (int i = begin; i < begin + kLength; ++i) {
        // A right sample is paired with the left one `shift` frames earlier, so a late voice gives
        // a positive shift; 200 frames are 0.05 s.
        sum += stereo[2 * (i - shift)] * stereo[2 * i + 1];
      }
      if (sum > best) best = sum, delay = shift;
    }
    delays.push_back(1.0 * delay / kRate);
  }
  return delays;
}

TEST(Singer, StaysWithTheSongThroughACountdownPausesAndAStalledDownload) {
  SKIP_WITHOUT_PIPEWIRE();
  const PipeWire server;
  PlayCore();
  const std::string device = "alsa:" + server.Device(PipeWire::kStereo);
  setenv("ZENMO_SOUND", device.c_str(), 1);
  setenv("ZENMO_MICROPHONE", device.c_str(), 1);
  setenv("PIPEWIRE_ALSA", "{ stream.capture.sink = true }", 1);
  // Noise has no period, so the correlation has one clear peak, and 1500 Hz stays below the 2000
  // Hz that survive the conversion to kRate. The silent right channel leaves room for the voice.
  const std::string song =
      MakeMedia("noise.wav",
                "-f lavfi -i 'anoisesrc=r=44100:a=0.5:seed=1:d=18,lowpass=1500,"
                "pan=stereo|c0=c0|c1=0*c0' -c:a pcm_s16le");
  const std::string take = PathForMedia("take.m4a");

  for (const bool real_time : {true, false}) {
    SCOPED_TRACE(real_time);
    GatedServer download(ReadFile(song));
    download.Allow(0.5);
    WaitingSink sink;
    AddressPlayer player(&sink);
    const auto singer = zenmo::Make<Singer>();
    const auto singing = zenmo::Query<ISingingControl>(player.operator->());
    zenmo::Query<IDSPConfig>(player.operator->())
        ->SetExternalDSPSet(zenmo::Make<SideSwapper>().get());
    singing->CreateSingingControl(singer.get());
    // Now that the controller exists, -1 keeps the voice out of the playback; otherwise the sink
    // would play it and it would be captured again.
    singing->SetPlaybackMode(-1);
    singing->EnableRealTimeVolumeUpdate(true);
    ASSERT_EQ(singer->Next(2).size(), 2u);

    player->OpenPath(base::UTF8ToWide(download.Url()).c_str(), nullptr);
    ASSERT_TRUE(sink.ServeUntil("opened 0"));
    singing->StartRecoder(base::UTF8ToWide(take).c_str(), real_time);
    ASSERT_EQ(singer->Next(1), Events{"state 1"});
    singer->Sing(4);
    player->Play();
    for (const double pause : {1.5, 3.0, 4.5, 6.0}) {
      ASSERT_TRUE(sink.ServeUntilPosition(pause));
      singing->PauseRecording();
      player->Pause();
      singer->Sing(1);
      singing->ResumeRecording();
      player->Play();
    }
    // Half of the 18 s song ends near 9 s, so a wait past 7 s is the stalled download and not an
    // earlier one.
    ASSERT_TRUE(ServeMessagesUntil(
        [&] { return !sink.waits().empty() && sink.waits().back().position > 7; },
        base::TimeDelta::FromSeconds(30)));
    singer->Sing(2);
    download.Allow(1);
    ASSERT_TRUE(sink.ServeUntilPosition(12));
    singing->StopRecoder();
    ASSERT_EQ(singer->Next(1), Events{"state 2"});
    // Without real time the recording leaves just the voice, and the take isn't written until this
    // job has ended.
    if (!real_time) {
      scoped_refptr<IMixStream> mix;
      singing->GetMixStream(mix.Receive());
      ASSERT_TRUE(mix);
      const auto job = zenmo::Make<JobEvents>();
      ASSERT_TRUE(mix->MixStreamToFile(OpenFile(song).get(), nullptr, job.get()));
      job->ended.Wait();
    }
    std::vector<double> delays = VoiceDelays(take);
    ASSERT_GT(delays.size(), 15u);
    // Sorted by size without the sign, back() is the worst delay, and the limit below applies at
    // four fifths: of 40 delays, index 32, so the last 7 may be larger.
    std::ranges::sort(delays, {}, [](double delay) { return std::abs(delay); });
    RecordProperty(real_time ? "real_time_delay" : "file_mode_delay",
                   std::to_string(delays.back()));
    // A machine that is too busy for the sound server loses some of the voice.
    EXPECT_LT(std::abs(delays[delays.size() * 4 / 5]), 0.05);
  }
}

}  // namespace
