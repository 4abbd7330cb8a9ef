// The older player of the built library, as its host's window hears it.
#include "playcore/include/older_player.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/base/encodings.h"
#include "platform/graph/media_time.h"
#include "platform/shared/testing/test_window.h"
#include "playcore/audio/mixing/testing/mix_sounds.h"
#include "playcore/include/media_error_event.h"
#include "playcore/include/singing_control.h"
#include "playcore/sources/network/testing/host_download.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace {

using namespace test;
using States = std::vector<WPARAM>;

scoped_refptr<ICorePlayer> CreateOlderPlayer(HWND window) {
  scoped_refptr<ICorePlayer> player;
  EXPECT_EQ(PlayCore().Get<decltype(CreateCorePlayer)>(3)(player.Receive(), window), S_OK);
  return player;
}

std::string MakeTone(int seconds, int rate = 44100) {
  return MakeMedia("tone.wav", "-f lavfi -i sine=1000:r=" + std::to_string(rate) + " -ac 2 -t " +
                                   std::to_string(seconds));
}

double PlayedSeconds() {
  double seconds = 0;
  return *PlayCore().Get<decltype(GetPlayedSeconds)>(12)(&seconds);
}

class OlderPlayer : public testing::Test {
 protected:
  void Open(const std::string& path, IOpenOptions* options = nullptr) {
    player_->OpenPath(base::UTF8ToWide(path).c_str(), options);
  }

  // "Playing" is told again when the position first moves; here it counts once.
  States HeardStates() const {
    States states;
    for (const MSG& message : window_.Messages(0x2410)) {
      if (message.wParam == 1 && !states.empty() && states.back() == 1) continue;
      states.push_back(message.wParam);
    }
    return states;
  }

  std::vector<int64_t> Positions() const {
    std::vector<int64_t> positions;
    for (const MSG& message : window_.Messages(0x2413)) {
      positions.push_back(PlayerMessageTime(message.wParam, message.lParam));
    }
    return positions;
  }

  TestWindow window_;
  scoped_refptr<ICorePlayer> player_ = CreateOlderPlayer(window_.handle());
};

TEST_F(OlderPlayer, ReportsASongFromItsOpenToItsEnd) {
  const double played_before = PlayedSeconds();
  Open(MakeTone(3));
  player_->Play();
  ASSERT_TRUE(window_.WaitFor(0x2410, 5));
  EXPECT_EQ(HeardStates(), (States{10, 4, 1, 5}));

  const MSG before_end = window_.Messages().end()[-2];
  EXPECT_EQ(std::tuple(before_end.message, before_end.wParam, before_end.lParam),
            std::tuple(0x2413u, 0u, 0));
  std::vector<int64_t> positions = Positions();
  positions.pop_back();
  ASSERT_GT(positions.size(), 5u);
  EXPECT_TRUE(std::ranges::is_sorted(positions));
  EXPECT_GT(positions.back(), 2 * kUnitsPerSecond);
  EXPECT_NEAR(PlayedSeconds() - played_before, 3, 1);
}

TEST_F(OlderPlayer, ReportsOnlyTheSecondOfTwoOpensWhichHasItsOptions) {
  const std::string path = MakeTone(3);
  Open(path);
  Open(path, zenmo::Make<Excerpt>(kUnitsPerSecond, 2 * kUnitsPerSecond).get());
  player_->Play();
  ASSERT_TRUE(window_.WaitFor(0x2410, 1));
  PlayInfo info{};
  player_->GetPlayInfo(&info);
  EXPECT_EQ(info.duration, kUnitsPerSecond);
  ASSERT_TRUE(window_.WaitFor(0x2410, 5));
  EXPECT_EQ(HeardStates(), (States{10, 4, 1, 5}));
}

TEST_F(OlderPlayer, TellsAnErrorWithoutAPathButNotForAnUnknownOrMissingFile) {
  Open(WriteFile("text.txt", std::string(5000, 'x')));
  ASSERT_TRUE(window_.WaitFor(0x2410, 2));
  Open(PathForMedia("missing.wav"));
  ASSERT_TRUE(window_.WaitFor(0x2410, 2));
  player_->OpenPath(nullptr, nullptr);
  ASSERT_TRUE(window_.WaitFor(0x2410, 2));
  EXPECT_EQ(HeardStates(), (States{10, 2, 10, 2, 10, 6, 2}));
}

TEST_F(OlderPlayer, TellsLargePositionsInTwoHalvesAndDropsThoseBeforeASeek) {
  Open(MakeTone(600, 8000));
  player_->Play();
  ASSERT_TRUE(window_.WaitFor(0x2410, 1));
  constexpr WPARAM kMark = 0x7FFFFFFF;
  PostMessageW(window_.handle(), 0x2413, kMark, 0);
  player_->Seek(5'000'000'000);
  ASSERT_TRUE(ServeMessagesUntil(
      [&] { return !Positions().empty() && Positions().back() > 5'005'000'000; }));

  std::vector<WPARAM> low_halves;
  for (const MSG& message : window_.Messages(0x2413)) {
    EXPECT_NE(message.wParam, kMark);
    if (message.lParam == 1) low_halves.push_back(message.wParam);
  }
  ASSERT_FALSE(low_halves.empty());
  EXPECT_TRUE(std::ranges::is_sorted(low_halves));
  EXPECT_GE(low_halves[0], 705'032'704u);
  EXPECT_LT(low_halves[0], 705'032'704u + kUnitsPerSecond);
}

TEST_F(OlderPlayer, KeepsSpectraForAHostThatComesLate) {
  // The later frames, which a shared array would show, have their peak elsewhere.
  Open(MakeMedia("tones.wav",
                 "-f lavfi -i \"aevalsrc='0.3*sin(2*PI*t*if(lt(t,1),1000,3000))'\" "
                 "-ar 44100 -ac 2 -t 2"));
  zenmo::Query<IDSPConfig>(player_)->SetSpectrumEnabled(1);
  player_->Play();
  for (MSG message{}; message.wParam != 5;) GetMessageW(&message, nullptr, 0x2410, 0x2410);
  player_ = nullptr;

  std::vector<int> peaks;
  for (MSG message; PeekMessageW(&message, nullptr, 0x2416, 0x2416, PM_REMOVE);) {
    ASSERT_EQ(message.lParam, 1024);
    const auto* bands = reinterpret_cast<const float*>(message.wParam);
    peaks.push_back(std::max_element(bands, bands + 1024) - bands);
  }
  ASSERT_GT(peaks.size(), 2u);
  EXPECT_EQ(peaks[1], 46);
  EXPECT_EQ(peaks.back(), 139);
}

TEST_F(OlderPlayer, PlaysTheHostsDownload) {
  const auto download = zenmo::Make<HostDownload>(ReadFile(MakeTone(1)), [] { return INT64_MAX; });
  player_->OpenP2PStream(download.get(), nullptr);
  player_->Play();
  ASSERT_TRUE(window_.WaitFor(0x2410, 5));
  EXPECT_EQ(HeardStates(), (States{10, 4, 1, 5}));
}

TEST_F(OlderPlayer, MixesAVoiceIntoAFile) {
  const Ear ear;
  const auto mixer =
      zenmo::Make<HostMixer>(OpenFile(WriteFile("voice.wav", ConstantWave(60, 4000))), 0);
  const std::string song = WriteFile("song.wav", ConstantWave(60, 8000));
  player_->OpenPathWithMixer(base::UTF8ToWide(song).c_str(), mixer.get(), nullptr);
  player_->Play();
  constexpr uint32_t kBoth = 11024 * 0x10001;
  EXPECT_TRUE(ServeMessagesUntil([&] { return std::ranges::count(ear.Heard(), kBoth) > 0; }));
}

TEST_F(OlderPlayer, PlaysWithoutAWindow) {
  const std::string path = MakeTone(3);
  DestroyWindow(window_.handle());
  for (HWND window : {HWND{}, window_.handle()}) {
    const double before = PlayedSeconds();
    player_ = CreateOlderPlayer(window);
    Open(path);
    player_->Play();
    EXPECT_TRUE(ServeMessagesUntil([&] { return PlayedSeconds() > before + 0.2; }));
  }
  EXPECT_TRUE(window_.Messages(0x2410).empty());
}

TEST_F(OlderPlayer, ListsAndSelectsDevicesByIndex) {
  const auto config = zenmo::Query<IPlayerConfig>(player_);
  const int count = config->GetOutputDeviceIndices(nullptr, 0);
  std::vector<int> indices(count + 1, -1);
  EXPECT_EQ(config->GetOutputDeviceIndices(indices.data(), -1), -1);
  EXPECT_EQ(config->GetOutputDeviceIndices(indices.data(), 0), 0);
  EXPECT_EQ(config->GetOutputDeviceIndices(indices.data(), count + 1), count);
  EXPECT_EQ(indices[count - 1], count - 1);
  EXPECT_EQ(indices[count], -1);

  wchar_t name[40] = L"#####";
  EXPECT_EQ(config->GetOutputDeviceNameByIndex(0, nullptr, 0), 27);
  EXPECT_EQ(config->GetOutputDeviceNameByIndex(0, name, 3), 12);
  EXPECT_STREQ(name, L"Def##");
  EXPECT_EQ(config->GetOutputDeviceNameByIndex(0, name, 40), 27 * 4);
  EXPECT_STREQ(name, L"Default DirectSound Device");
  for (auto [index, room] : {std::pair(-1, 40), {count, 40}, {0, -1}}) {
    EXPECT_EQ(config->GetOutputDeviceNameByIndex(index, name, room), -1);
  }

  for (auto [index, expected] :
       {std::pair(count - 1, count - 1), {-1, 0}, {count - 1, count - 1}, {count, 0}}) {
    int selected = -1, kind = -1;
    EXPECT_TRUE(config->SelectOutputDeviceByIndex(index, 0));
    config->GetSelectedOutputDevice(&selected, &kind);
    EXPECT_EQ(std::pair(selected, kind), std::pair(expected, 0));
  }
}

TEST_F(OlderPlayer, ProbesAFileInMemory) {
  const std::string file = ReadFile(MakeTone(3));
  int64_t duration = 0;
  int bit_rate = 0, tracks = 0, rate = 0, channels = 0, bits = 0;
  const auto probe = [&](const void* data, int64_t size) {
    return player_->GetMediaInfoFromMemory(data, size, &duration, &bit_rate, nullptr, &tracks,
                                           &rate, &channels, &bits);
  };
  EXPECT_FALSE(probe(nullptr, 100) || probe(file.data(), 0) || probe(file.data(), -1));
  ASSERT_TRUE(probe(file.data(), file.size()));
  EXPECT_EQ(duration, 3 * kUnitsPerSecond);
  EXPECT_EQ(std::tuple(bit_rate, tracks, rate, channels, bits),
            std::tuple(1'411'200, 1, 44100, 2, 16));
}

TEST_F(OlderPlayer, HasItsFacesAndHoldsValuesInTheirRanges) {
  EXPECT_EQ(PlayCore().Get<decltype(CreateCorePlayer)>("CreateCorePlayer")(nullptr, nullptr),
            E_POINTER);
  EXPECT_FALSE(zenmo::Query<IMediaErrorEvent>(player_));
  EXPECT_EQ(zenmo::Query<ICorePlayer>(zenmo::Query<ISingingControl>(player_)), player_);
  player_->SetVolume(250);
  player_->SetBalance(-1);
  EXPECT_EQ(player_->GetVolume(), 200);
  EXPECT_EQ(player_->GetBalance(), 0);
}

}  // namespace
