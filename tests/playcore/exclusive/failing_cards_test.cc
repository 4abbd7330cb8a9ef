// A player on an exclusive entry whose card is changed, wanted by others, lost or stalled.
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <functional>
#include <span>

#include "playcore/audio/mixing/testing/mix_sounds.h"
#include "playcore/include/dsp_config.h"
#include "playcore/include/media_error_event.h"
#include "tests/playcore/exclusive/songs.h"

namespace test {
namespace {

using playcore::Noise;
using playcore::Without;

// The player core that is linked in: only that one sees the tests' devices.
scoped_refptr<ICorePlayer2> CreateLinkedPlayer(ICorePlayer2Sink* sink) {
  scoped_refptr<ICorePlayer2> player;
  CreatePlayer2(player.Receive(), sink, nullptr);
  return player;
}

// One card and one system device, both in memory, so that a test can tell which of them got the
// sound.
struct Machine {
  Machine() { sound::SetDefaultPcmDevice(system); }

  const playcore::TestEndpoint card;
  const std::shared_ptr<sound::MemoryDevice> system = std::make_shared<sound::MemoryDevice>();
};

class Failures : public zenmo::Implements<IMediaErrorEventSink> {
 public:
  void OnOpenFailure(intptr_t, HRESULT) override {}
  void OnPlaybackFailure(intptr_t, LONG, intptr_t, intptr_t) override { ++count; }
  void OnRecoveryStarted(intptr_t) override {}
  void OnRecoverySlow(intptr_t) override {}

  std::atomic<int> count{0};
};

double SecondsOf(const std::function<void()>& work) {
  const base::TimeTicks start = base::TimeTicks::Now();
  work();
  return (base::TimeTicks::Now() - start).InSecondsF();
}

class ExclusivePlayer : public testing::TestWithParam<const wchar_t*> {
 protected:
  // Made once and never destroyed, so the tests of this fixture share the same devices.
  static const Machine& machine() {
    static const Machine* const one = new Machine;
    return *one;
  }

  ExclusivePlayer() {
    // The devices outlive a test, which may have left the card lost, stalled or limited, so each
    // one starts by undoing that.
    device.error = S_OK;
    device.stalled = false;
    device.serves_one_stream = false;
    device.most_channels = 8;
    device.TakeOnly({{0, 0, 16, false}});
    card.Forget();
    system.Forget();
    host.Select(GetParam());
  }

  void StartSong() {
    host.Open(WriteWave("song.wav", song));
    host.player->Play();
  }

  // Until the player has told so many more positions.
  void WaitForPositions(size_t count) {
    // Turns the number into a total, so positions told before the call don't count: with 7 there
    // already, asking for 2 waits for the ninth.
    count += host.sink->positions().size();
    while (host.sink->positions().size() < count) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }

  // Members are initialised in this order: the first call of machine() makes the devices and sets
  // the system's default before host creates its player.
  sound::TestDevice& device = *machine().card.device;
  sound::MemoryDevice& card = *machine().card.memory;
  sound::MemoryDevice& system = *machine().system;
  const std::string song = Noise(60 * kSecond);
  Host host{&CreateLinkedPlayer};
};

INSTANTIATE_TEST_SUITE_P(, ExclusivePlayer, testing::Values(L"ASIO：Card", L"WASAPI:Card"),
                         [](const auto& info) { return info.index == 0 ? "Asio" : "Wasapi"; });

// The first channel tells the time, in hundredths of a second; the second one the volume.
std::string ClockSong() {
  std::vector<int32_t> samples;
  for (int frame = 0; frame < 60 * 44100; ++frame) {
    // 441 frames are a hundredth of a second. Adding 1 keeps the clock off 0, and steps of 4 leave
    // it readable at half volume; at 60 s it reaches 24,000, which still fits 16 bits.
    samples.insert(samples.end(), {(frame / 441 + 1) * 4, 20'000});
  }
  return playcore::Samples(samples, 2);
}

struct Passage {
  double begin = -1, end = -1;  // seconds of that song
  int level = 0;                // at its end
};

Passage PassageIn(const std::string& played) {
  Passage passage;
  const auto* samples = reinterpret_cast<const int16_t*>(played.data());
  for (size_t i = 0; i < played.size() / 2; i += 2) {
    // Silence before, between and after the sound has no volume to divide by.
    if (samples[i + 1] == 0) continue;
    // Volume scales both channels alike, so it cancels out: at 20 s the song has 8004 and 20,000,
    // at half volume 4002 and 10,000, and both give 20.01 s.
    passage.end = samples[i] * 50.0 / samples[i + 1];
    if (passage.begin < 0) passage.begin = passage.end;
    passage.level = samples[i + 1];
  }
  return passage;
}

TEST_P(ExclusivePlayer, MovesToTheCardAndBackWithPositionAndVolume) {
  host.Select(kSystemDevice);
  host.Open(WriteWave("clock.wav", ClockSong()));
  host.player->SetVolume(50);
  host.player->Seek(20 * 10'000'000LL);
  host.player->Play();
  ASSERT_TRUE(system.WaitForMore(kSecond));

  host.Select(GetParam());
  ASSERT_TRUE(card.WaitForMore(kSecond));
  const Passage before = PassageIn(system.played());
  system.Forget();
  host.Select(kSystemDevice);
  ASSERT_TRUE(system.WaitForMore(kSecond / 2));

  const Passage on_card = PassageIn(card.played());
  const Passage after = PassageIn(system.played());
  // The song started at 20 s and about a second of it was waited for, so half a second is a
  // cautious limit.
  EXPECT_GT(before.end, 20.5);
  // On a busy machine a device plays on after the position was taken, and the card's clock,
  // which is the system's, runs ahead of what is heard.
  EXPECT_GT(on_card.begin, 20.5);
  EXPECT_LT(on_card.begin, before.end + 0.5);
  EXPECT_GT(after.begin, on_card.begin + 0.5);
  EXPECT_LT(after.begin, on_card.end + 5);
  EXPECT_NEAR(10'000, on_card.level, 1);
  EXPECT_NEAR(10'000, after.level, 1);
}

TEST_P(ExclusivePlayer, TakesTheCardOverFromItsOwnSharedStream) {
  // The card now serves one stream at a time, so each change of entry works only if the old stream
  // is closed before the new one is opened.
  device.serves_one_stream = true;
  host.Select(L"Card");
  StartSong();
  ASSERT_TRUE(card.WaitForMore(kSecond / 10));
  for (const wchar_t* entry : {GetParam(), L"ASIO：Card", L"WASAPI:Card", L"Card"}) {
    host.Select(entry);
    WaitForPositions(2);
    ASSERT_TRUE(card.WaitForMore(kSecond / 10));
  }
  host.player->Stop();  // it fades out
  host.Select(GetParam());
  host.Open(WriteWave("next.wav", Noise(4000)));
  card.Forget();
  host.PlayToTheEnd();
  // Noise of the same length has the same bytes each time, so the song needn't be kept.
  EXPECT_TRUE(Without(0, card.played()) == Noise(4000));
  EXPECT_EQ(0u, system.played().size());
}

TEST_P(ExclusivePlayer, TheNextSongGetsTheCardAndASecondPlayerDoesNot) {
  StartSong();
  ASSERT_TRUE(card.WaitForMore(kSecond / 10));
  host.Open(WriteWave("next.wav", song));
  card.Forget();
  host.player->Play();
  ASSERT_TRUE(card.WaitForMore(kSecond / 10));
  EXPECT_EQ(0u, system.played().size());

  Host second(&CreateLinkedPlayer);
  second.Open(WriteWave("second.wav", Noise(kSecond / 4)));
  second.PlayToTheEnd();
  // The first player still holds the card, so the second one's song has to end up whole on the
  // system's device, and none of it in the card's record.
  EXPECT_EQ(kSecond / 4, std::ssize(system.played()));
  EXPECT_TRUE(song.starts_with(Without(0, card.played())));
}

// Without its centre speaker a film would lose its voices.
TEST_P(ExclusivePlayer, LeavesASongOfMoreChannelsToTheSystemsDevice) {
  device.most_channels = 2;
  device.TakeOnly({{0, 2, 16, false}});
  host.Open(WriteFile("surround.wav", PlainWave(44100, 6, 16, Noise(12 * 4410))));
  host.PlayToTheEnd();
  EXPECT_EQ(6, system.format().channels);
  EXPECT_EQ(12u * 4410, system.played().size());
  EXPECT_EQ(0u, card.played().size());

  // There is no new Select: the entry stays chosen, and a stereo song goes back to the card.
  host.Open(WriteWave("next.wav", Noise(4000)));
  host.PlayToTheEnd();
  EXPECT_TRUE(Without(0, card.played()) == Noise(4000));
}

TEST_P(ExclusivePlayer, GoesOnOnTheSystemsDeviceWhenTheCardVanishes) {
  const auto failures = zenmo::Make<Failures>();
  zenmo::Query<IMediaErrorEvent>(host.player)->OnMediaErrorEvent(failures.get());
  StartSong();
  ASSERT_TRUE(card.WaitForMore(kSecond / 4));
  // From here on the card fails while it plays; the song must reach the other device within 5 s,
  // with exactly one report of the failure.
  device.error = sound::kDeviceLost;
  const double seconds = SecondsOf([&] { EXPECT_TRUE(system.WaitForMore(4)); });
  RecordProperty("milliseconds", static_cast<int>(seconds * 1000));
  EXPECT_LT(seconds, 5);
  EXPECT_EQ(1, failures->count);
}

struct Effects : zenmo::Implements<IExternalDSPSet> {
  bool Flush() override { return true; }
  bool Process(void*, int, void*, int*, int, int, int, int) override { return ++blocks; }
  std::atomic<int> blocks{0};
};

TEST_P(ExclusivePlayer, ADsdSongGoesOnAsPcmWithEffectsOnTheSystemsDevice) {
  const std::string path = WriteDsdiff("song.dff", Noise(10 * 705'600));
  const auto effects = zenmo::Make<Effects>();
  zenmo::Query<IDSPConfig2>(host.player)->SetExternalDSPSet(effects.get());
  device.TakeOnly({});
  // Losing the card comes second, because the error isn't taken back inside the loop.
  for (const bool vanishes : {false, true}) {
    SCOPED_TRACE(vanishes);
    host.player->Stop();
    host.Select(GetParam());
    host.Open(path);
    host.player->Play();
    ASSERT_TRUE(card.WaitForMore(kSecond / 4));
    // Blocks from the time on the card must not count; only those after the move are of interest.
    effects->blocks = 0;
    if (vanishes) device.error = sound::kDeviceLost;
    if (!vanishes) host.Select(kSystemDevice);
    ASSERT_TRUE(system.WaitForMore(kSecond));
    EXPECT_EQ((sound::PcmFormat{44100, 2, 32, true}), system.format());
    EXPECT_GT(effects->blocks, 0);
    // The file's own bytes would be huge numbers.
    const std::string played = system.played();
    const std::span samples(reinterpret_cast<const float*>(played.data()), played.size() / 4);
    EXPECT_TRUE(std::ranges::all_of(samples, [](float sample) { return std::abs(sample) <= 2; }));
  }
}

TEST_P(ExclusivePlayer, ACardWithoutDsdGetsPcm) {
  EXPECT_EQ(kDsdAsPcm, host.Open(WriteDsdiff("song.dff", Noise(141'120))));
  host.PlayToTheEnd();
  // 0.2 s of DSD are 8820 frames at 44,100 Hz, each 4 bytes in 16-bit stereo; the limit allows for
  // a few less.
  EXPECT_GE(card.played().size(), 4u * 8'700);
  EXPECT_EQ(0u, system.played().size());
}

TEST_P(ExclusivePlayer, AStalledCardHoldsUpNoCommand) {
  const struct {
    const char* what;
    std::function<void()> command;
    const char* event;
  } cases[] = {
      {"pause", [&] { host.player->Pause(); }, "paused 0"},
      {"seek", [&] { host.player->Seek(50'000'000), host.player->Pause(); }, "paused 0"},
      {"stop", [&] { host.player->Stop(); }, "stopped 0"},
  };
  for (const auto& c : cases) {
    // A busy machine may take longer, but not each time.
    double seconds = 1;
    // Starting at 1 s makes the loop run, and the first attempt below 0.1 s ends it; ten slow ones
    // in a row fail the test.
    for (int attempt = 0; attempt < 10 && seconds >= 0.1; ++attempt) {
      device.stalled = false;
      StartSong();
      ASSERT_TRUE(card.WaitForMore(4));
      device.stalled = true;
      // Positions go on while the card stands still, which gives the player time to run into the
      // stall before the command comes.
      WaitForPositions(6);
      // The time runs until the event arrives, not just until the call returns. Seek is followed
      // by a pause, whose event marks the end.
      seconds = SecondsOf([&] {
        c.command();
        EXPECT_TRUE(host.sink->WaitFor(c.event));
      });
    }
    RecordProperty(c.what, static_cast<int>(seconds * 1000));
    EXPECT_LT(seconds, 0.1) << c.what;
  }
}

}  // namespace
}  // namespace test
