// A player of the built library, with a singer.
#pragma once

#include <gtest/gtest.h>

#include <thread>

#include "dsp/include/external_dsp_set.h"
#include "platform/base/encodings.h"
#include "platform/graph/media_time.h"
#include "tests/playcore/singing/singer.h"
#include "tests/playcore/sound_files.h"
#include "tests/support/nameless_files.h"
#include "tests/support/waiting.h"

namespace test {

class SingingHost : public testing::Test {
 protected:
  void StartSinging(IExternalDSPSet* effects = nullptr) {
    singing_->CreateSingingControl(singer_.get(), effects);
    singing_->EnableRealTimeVolumeUpdate(true);
    ASSERT_EQ(singer_->Next(2), (Events{"initialized 1", "state 0"}));
  }
  // Also waits for the commands so far.
  scoped_refptr<IMixStream> MixStream() {
    scoped_refptr<IMixStream> mix;
    singing_->GetMixStream(mix.Receive());
    return mix;
  }
  void StartRecording(const std::string& path, bool real_time) {
    singing_->StartRecoder(base::UTF8ToWide(path).c_str(), real_time);
  }
  // `seconds` of the microphone, into `take_`.
  void Record(double seconds, bool real_time) {
    StartRecording(take_, real_time);
    ASSERT_EQ(singer_->Next(1), Events{"state 1"});
    singer_->Sing(seconds);
    singing_->StopRecoder();
    ASSERT_EQ(singer_->Next(1), Events{"state 2"});
  }

  // 440 Hz at -12 dB.
  void PlaySong() {
    song_ = MakeMedia("song.wav", "-f lavfi -i 'aevalsrc=sin(880*PI*t)/4:c=stereo' -t 90");
    player_->OpenStream(OpenFile(song_).get(), nullptr, nullptr);
    player_->Play();
  }
  // Answers the first position told that isn't before `seconds`.
  double WaitForPosition(double seconds) {
    double position = -1;
    EXPECT_TRUE(Eventually([&] {
      const std::vector<int64_t> positions = sink_.positions();
      if (!positions.empty()) position = 1.0 * positions.back() / kUnitsPerSecond;
      return position >= seconds;
    }));
    return position;
  }

  // How many recorded voices still take room on the disk.
  int CountVoices() const { return CountNamelessFiles() - other_files_; }

  const std::string take_ = PathForMedia("take.m4a");
  std::string song_;
  Sink sink_;
  const scoped_refptr<Singer> singer_ = zenmo::Make<Singer>();
  scoped_refptr<ICorePlayer2> player_ = CreatePlayer(&sink_);
  scoped_refptr<ISingingControl> singing_ = zenmo::Query<ISingingControl>(player_);
  const int other_files_ = CountNamelessFiles();
};

}  // namespace test
