// What is heard, recorded into files.
#include <gtest/gtest.h>

#include "platform/graph/media_time.h"
#include "playcore/include/encoder_wrapper.h"
#include "playcore/include/recording_event.h"
#include "tests/playcore/sound_files.h"

namespace {

using namespace test;

class Listener : public zenmo::Implements<IAsyncEventSink> {
 public:
  HRESULT OnEvent(IAsyncEvent* event) override {
    std::lock_guard hold(mutex_);
    event->GetCookie(&id_);
    // Each event replaces the time, also when several recordings share the listener, so WaitFor
    // returns as soon as one of them has come that far.
    event->GetTime(&time_);
    if (event->IsFinal() == S_OK) finals_.push_back(time_);
    changed_.notify_all();
    return S_OK;
  }

  bool WaitFor(int64_t time) {
    std::unique_lock hold(mutex_);
    return changed_.wait_for(hold, std::chrono::seconds(10), [&] { return time_ >= time; });
  }
  int id() const { return id_; }
  std::vector<int64_t> finals() const { return finals_; }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  int id_ = 0;
  int64_t time_ = 0;
  std::vector<int64_t> finals_;
};

TEST(Recording, HoldsWhatWasHeardUntilTheHostStopsIt) {
  const std::string song = MakeMedia(
      "song.flac", "-f lavfi -i anoisesrc=r=44100:a=0.3:seed=7:d=3 -ac 2 -sample_fmt s16");
  const std::string pcm = DecodeByFfmpeg(song, "s16le");
  const struct {
    int format;
    std::string path;
  } recordings[] = {
      {kWaveFile, PathForMedia("out.wav")},
      {kFlacFile, PathForMedia("out.flac")},
      {kM4aFile, PathForMedia("out.m4a")},
      {kMp3File, PathForMedia("out.mp3")},
  };
  Sink sink;
  auto player = CreatePlayer(&sink);
  auto listener = zenmo::Make<Listener>();
  // The recordings start before there is a song, so that they catch its very beginning. With 0 as
  // the longest duration they run until StopRecording. The last argument comes back as the cookie
  // of the events; here the format serves for it.
  for (const auto& recording : recordings) {
    player->StartRecording(base::UTF8ToWide(recording.path).c_str(), 0, listener.get(),
                           recording.format, recording.format);
  }
  player->OpenStream(OpenFile(song).get(), nullptr, nullptr);
  player->Play();
  ASSERT_TRUE(listener->WaitFor(kUnitsPerSecond));
  for (const auto& recording : recordings) player->StopRecording(recording.format);
  player->Stop();
  ASSERT_TRUE(sink.WaitFor("playing 0"));
  ASSERT_TRUE(sink.WaitFor("stopped 0"));

  for (const auto& recording : recordings) {
    SCOPED_TRACE(recording.path);
    const std::optional<Sound> sound = Decode(recording.path);
    ASSERT_TRUE(sound);
    // One second is 44100 frames of 4 bytes, 176400 bytes. It must be less than the whole song,
    // because the host stopped it before the end.
    EXPECT_GE(sound->pcm.size(), 44100u * 4);
    EXPECT_LT(sound->pcm.size(), pcm.size());
    if (recording.format == kWaveFile || recording.format == kFlacFile) {
      // The lossless formats must hold the song's own samples from the first byte on, so the fade
      // at the start of playing may not be in them. AAC and MP3 change the samples, so only their
      // length is checked.
      EXPECT_EQ(pcm.find(sound->pcm), 0u);
    }
  }
}

TEST(Recording, EndsByItselfAfterItsLongestDuration) {
  const std::string song = MakeMedia("song.wav", "-f lavfi -i sine=r=44100:d=1.5 -ac 2");
  const std::string path = PathForMedia("short.wav");
  Sink sink;
  auto player = CreatePlayer(&sink);
  auto listener = zenmo::Make<Listener>();
  player->StartRecording(base::UTF8ToWide(path).c_str(), kUnitsPerSecond / 2, listener.get(),
                         kWaveFile, 5);
  player->OpenStream(OpenFile(song).get(), nullptr, nullptr);
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 0"));
  EXPECT_EQ(listener->id(), 5);
  ASSERT_EQ(listener->finals().size(), 1u);
  // The recording may run over its limit, but by less than 0.2 s, and the song of 1.5 s goes on
  // without it.
  EXPECT_GE(listener->finals()[0], kUnitsPerSecond / 2);
  EXPECT_LT(listener->finals()[0], 7 * kUnitsPerSecond / 10);
  // The final time must fit the file to within one frame of 4 bytes: 0.5 s would be 22050 frames,
  // or 88200 bytes.
  EXPECT_NEAR(Decode(path)->pcm.size(), listener->finals()[0] * 44100 / kUnitsPerSecond * 4, 4);
}

}  // namespace
