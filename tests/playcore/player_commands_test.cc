// A host's commands, followed to where they act: the device, the settings or the host's sink.
#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>

#include "platform/graph/media_time.h"
#include "platform/shared/testing/test_window.h"
#include "playcore/include/cd_track_info.h"
#include "playcore/include/older_player.h"
#include "playcore/include/player_config.h"
#include "playcore/include/player_settings.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace {

using namespace test;

// Two constant channels, so that each frame tells what was done to it.
constexpr char kLevels[] = "-f lavfi -i 'aevalsrc=0.25|0.125:s=44100:d=60' ";
constexpr int kLeft = 8192;
constexpr int kRight = 4096;

// Waits until a tenth of a second has been played with these two values.
testing::AssertionResult Hears(const Ear& ear, int left, int right) {
  const auto fits = [=](uint32_t frame) {
    return std::abs(static_cast<int16_t>(frame) - left) <= 2 &&
           std::abs(static_cast<int16_t>(frame >> 16) - right) <= 2;
  };
  std::vector<uint32_t> heard;
  if (ServeMessagesUntil([&] { return std::ranges::count_if(heard = ear.Heard(), fits) > 4410; })) {
    return testing::AssertionSuccess();
  }
  return testing::AssertionFailure() << "the last frame was " << (heard.empty() ? 0 : heard.back());
}

TEST(PlayerCommands, VolumeBalanceAndMuteAreHeard) {
  const std::string song = MakeMedia("levels.wav", kLevels);
  Sink sink;
  const auto player = CreatePlayer(&sink);
  player->SetVolume(50);
  player->SetBalance(0);
  const Ear first;
  player->OpenStream(OpenFile(song).get(), nullptr, nullptr);
  player->Play();
  EXPECT_TRUE(Hears(first, kLeft / 2, 0));
  player->SetBalance(100);
  EXPECT_TRUE(Hears(first, 0, kRight / 2));
  player->SetBalance(50);
  EXPECT_TRUE(Hears(first, kLeft / 2, kRight / 2));

  player->SetMute(1);
  player->SetVolume(25);  // is only kept
  const Ear muted;
  EXPECT_TRUE(Hears(muted, 0, 0));
  player->SetMute(0);
  EXPECT_TRUE(Hears(muted, kLeft / 4, kRight / 4));
}

class VideoChannels : public testing::Test, public zenmo::Implements<IVideoWindowProvider> {
 protected:
  struct VoiceAndMusic : Excerpt {
    VoiceAndMusic() : Excerpt(0, 0) {}
    int GetTrackMode() override { return 1; }
  };

  VideoChannels() {
    PlayCore().Get<decltype(CreatePlayer2)>("CreatePlayer2")(player_.Receive(), &sink_, this);
  }
  HWND GetVideoWindow() override { return window_.handle(); }

  void Play(IOpenOptions* options) {
    const std::string video =
        MakeMedia("levels.mp4", std::string(kLevels) + "-f lavfi -i color=s=32x32:r=2:d=60 " +
                                    "-c:v libx264 -preset ultrafast -c:a alac -sample_fmt s16p");
    player_->OpenStream(OpenFile(video).get(), nullptr, options);
    player_->Play();
  }

  TestWindow window_;
  Sink sink_;
  scoped_refptr<ICorePlayer2> player_;
  const Ear ear_;
};

TEST_F(VideoChannels, AreStereoUntilTheHostChoosesOne) {
  Play(nullptr);
  EXPECT_TRUE(Hears(ear_, kLeft, kRight));
  player_->SelectAudioTrack(0);
  EXPECT_TRUE(Hears(ear_, kRight, kRight));
  player_->SelectAudioTrack(1);
  EXPECT_TRUE(Hears(ear_, kLeft, kLeft));

  const Ear next;
  Play(nullptr);
  EXPECT_TRUE(Hears(next, kLeft, kRight));
}

TEST_F(VideoChannels, OfVoiceAndMusicBeginWithTheVoice) {
  Play(zenmo::Make<VoiceAndMusic>().get());
  EXPECT_TRUE(Hears(ear_, kLeft, kLeft));
  player_->SelectAudioTrack(1);
  EXPECT_TRUE(Hears(ear_, kRight, kRight));
}

TEST(PlayerCommands, APlayingSongTellsItsDurationAndHowMuchIsReadAhead) {
  struct Playback : Sink {
    Playback(const std::string& song, scoped_refptr<IOpenOptions> options)
        : player(CreatePlayer(this)) {
      EXPECT_EQ(player->GetBufferedSize(), 0);
      player->OpenStream(OpenFile(song).get(), nullptr, options.get());
      player->Play();
    }
    void OnDuration(intptr_t, int64_t value) override {
      duration = value;
      ++times_told;
    }
    std::atomic<int64_t> duration{0};
    std::atomic<int> times_told{0};
    scoped_refptr<ICorePlayer2> player;
  };
  const auto excerpt = [](int64_t start, int64_t end) {
    return zenmo::Make<Excerpt>(start * kUnitsPerSecond, end * kUnitsPerSecond);
  };
  const std::string song = MakeMedia("97.wav", "-f lavfi -i sine=r=44100:d=97 -ac 2");
  Playback playbacks[] = {
      {song, nullptr}, {song, nullptr}, {song, excerpt(60, 0)}, {song, excerpt(60, 80)}};
  const int seconds[] = {97, 97, 37, 20};
  for (int i = 0; i < 4; ++i) {
    SCOPED_TRACE(i);
    Playback& playback = playbacks[i];
    ASSERT_TRUE(ServeMessagesUntil([&] { return playback.duration != 0; }));
    EXPECT_EQ(playback.duration, seconds[i] * kUnitsPerSecond);
    PlayInfo info{};
    playback.player->GetPlayInfo(&info);
    EXPECT_EQ(info.duration, seconds[i] * kUnitsPerSecond);
    EXPECT_TRUE(
        ServeMessagesUntil([&] { return playback.player->GetBufferedSize() > kUnitsPerSecond; }));
    EXPECT_LT(playback.player->GetBufferedSize(), 10 * kUnitsPerSecond);
  }
  EXPECT_TRUE(
      ServeMessagesUntil([&] { return playbacks[0].positions().back() > 5 * kUnitsPerSecond; }));
  EXPECT_EQ(playbacks[0].times_told, 1);
}

TEST(PlayerCommands, BothPlayersWriteTheSettingsThatAHostCanRead) {
  const PlayerSettings* settings = PlayCore().Get<decltype(GetPlayerSettings)>(10)();
  const auto player = CreatePlayer(nullptr);
  const auto config = zenmo::Query<IPlayerConfig2>(player);
  scoped_refptr<ICorePlayer> older;
  PlayCore().Get<decltype(CreateCorePlayer)>(3)(older.Receive(), nullptr);
  const auto older_config = zenmo::Query<IPlayerConfig>(older);

  // The second round puts the defaults back.
  const GUID renderer = GUID::Parse("51B4ABF3-748F-4E3B-A276-C828330E926A");
  const struct {
    int buffer, initial_buffer, retry_limit;
    ProxySettings proxy;
    GUID renderer;
    int kind;
  } rounds[] = {{7000, 300, 5, {L"proxy:80", 1, true}, renderer, 2}, {4000, 1000, -1, {}, {}, 0}};
  for (const auto& round : rounds) {
    older->SetBufferDuration(round.buffer);
    player->SetInitialBufferDuration(round.initial_buffer);
    config->SetRetryLimit(round.retry_limit);
    older_config->SetProxy(round.proxy.address.c_str(), round.proxy.type, round.proxy.enabled);
    older_config->SetOutputOptions(&round.renderer, round.kind);

    EXPECT_EQ(player->GetBufferDuration(), round.buffer);
    EXPECT_EQ(settings->GetBufferDuration().InMilliseconds(), round.buffer);
    EXPECT_EQ(player->GetInitialBufferDuration(), round.initial_buffer);
    EXPECT_EQ(settings->GetInitialBufferDuration().InMilliseconds(), round.initial_buffer);
    EXPECT_EQ(settings->GetRetryLimit(), round.retry_limit);
    EXPECT_THAT(settings->GetProxy(),
                testing::FieldsAre(round.proxy.address, round.proxy.type, round.proxy.enabled));
    GUID preferred;
    int kind = -1;
    config->GetOutputOptions(&preferred, &kind);
    EXPECT_EQ(preferred, round.renderer);
    EXPECT_EQ(kind, round.kind);
  }
}

TEST(PlayerCommands, ANullPathIsNoFile) {
  Sink sink;
  const auto player = CreatePlayer(&sink);
  EXPECT_FALSE(PlayCore().Get<decltype(GetCDTrackInfo)>("GetCDTrackInfo")(nullptr, nullptr));
  player->StartRecording(nullptr, 0, nullptr, 1, 1);
  EXPECT_FALSE(player->OpenDisc(nullptr, nullptr, nullptr));
  EXPECT_TRUE(sink.WaitFor("stopped 0"));
}

}  // namespace
