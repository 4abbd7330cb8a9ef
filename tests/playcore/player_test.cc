// The player as a host sees and hears it.
#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <random>
#include <set>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/base/waitable_event.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace {

using namespace test;
using testing::AllOf;
using testing::AnyOf;
using testing::Each;
using testing::ElementsAre;
using testing::Ge;
using testing::Le;
using testing::StartsWith;

constexpr size_t kRate = 44100;

// The player hands the cookie back with its events, so Cookie(1) turns up in the sink as "opened
// 1".
void* Cookie(intptr_t number) { return reinterpret_cast<void*>(number); }

// Noise: any few frames tell their place in it.
std::string MakeNoise(int seconds) {
  const std::string length = std::to_string(seconds);
  // Without metadata and with bitexact, ffmpeg writes no tags ahead of the samples, which
  // ReadFrames expects right after 44 bytes. The length is part of the name, so that noises of
  // different lengths don't share a file.
  return MakeMedia("noise" + length + ".wav",
                   "-f lavfi -i anoisesrc=r=44100:a=0.3:seed=7:d=" + length +
                       " -ac 2 -c:a pcm_s16le -map_metadata -1 -fflags +bitexact");
}

double Seconds(base::TimeDelta span) { return span.InSecondsF(); }

TEST(Player, PlaysAWaveFileToItsEnd) {
  const std::string path = MakeNoise(10);
  Sink sink;
  auto player = CreatePlayer(&sink);
  Ear ear;
  player->OpenStream(OpenFile(path).get(), Cookie(1), nullptr);
  ASSERT_TRUE(sink.WaitFor("opened 1"));

  PlayInfo info{};
  EXPECT_EQ(player->GetPlayInfo(&info), 0);
  EXPECT_EQ(info.bits_per_sample, 16);
  EXPECT_EQ(info.channels, 2);
  EXPECT_EQ(info.sample_rate, 44100);
  // 44100 frames of 2 channels with 16 bits each.
  EXPECT_EQ(info.bit_rate, 1411200);
  EXPECT_EQ(info.duration, 10 * kUnitsPerSecond);
  EXPECT_EQ(info.sample_kind, kIntegerSamples);

  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 1", 15));
  const std::vector<Sink::Event> events = sink.events();
  // Opening stops what was there before; as nothing was, that event carries cookie 0.
  EXPECT_THAT(sink.EventNames(), ElementsAre("stopped 0", "opening 1", "opened 1", "playing 1",
                                             "playing 1", "ended 1"));
  // The first "playing 1" is events[3]. Ten seconds of sound must take about ten seconds, not run
  // through as fast as the file can be written.
  EXPECT_THAT(Seconds(events.back().time - events[3].time), AllOf(Ge(9.9), Le(11.0)));

  const std::vector<int64_t> positions = sink.positions();
  // Over ten seconds this allows 15 to 21 positions a second, one about every 48 to 67 ms.
  EXPECT_THAT(positions.size(), AllOf(Ge(150u), Le(210u)));
  EXPECT_TRUE(std::is_sorted(positions.begin(), positions.end()));
  EXPECT_GT(positions.back(), 9.8 * kUnitsPerSecond);

  const std::vector<uint32_t> song = ReadFrames(path), heard = ear.Heard();
  ASSERT_EQ(heard.size(), song.size());
  // The first 0.7 s, 30870 frames, are faded in and differ from the file. From there on each frame
  // must be the same, bit for bit, and none may be missing or added.
  const size_t faded_in = 7 * kRate / 10;
  EXPECT_TRUE(std::equal(heard.begin() + faded_in, heard.end(), song.begin() + faded_in));
}

TEST(Player, PlaysAnExcerptAndSeeksInIt) {
  const std::string path = MakeNoise(10);
  const std::vector<uint32_t> song = ReadFrames(path);
  Sink sink;
  auto player = CreatePlayer(&sink);
  Ear ear;
  player->OpenStream(OpenFile(path).get(), Cookie(2),
                     zenmo::Make<Excerpt>(2 * kUnitsPerSecond, 5 * kUnitsPerSecond).get());
  ASSERT_TRUE(sink.WaitFor("opened 2"));
  PlayInfo info{};
  player->GetPlayInfo(&info);
  EXPECT_EQ(info.duration, 3 * kUnitsPerSecond);

  // Counted from the start of the excerpt: 1 s here is second 3 of the file. Positions are told on
  // the same scale.
  player->Seek(1 * kUnitsPerSecond);
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 2"));
  EXPECT_NEAR(sink.positions().front(), 1 * kUnitsPerSecond, kUnitsPerSecond / 100);
  const std::vector<uint32_t> heard = ear.Heard();
  ASSERT_GT(heard.size(), kRate);
  // One second after the start, past the fade, the file must have reached 2 + 1 + 1 = 4 s. The
  // last frames must lie close to the excerpt's end at 5 s.
  EXPECT_NEAR(PlaceIn(song, &heard[kRate], 16), 4.0, 0.01);
  EXPECT_NEAR(PlaceIn(song, &heard[heard.size() - 16], 16), 5.0, 0.1);
}

TEST(Player, AnEndOf0IsTheEndOfTheFile) {
  const std::string path = MakeNoise(10);
  Sink sink;
  auto player = CreatePlayer(&sink);
  Ear ear;
  player->OpenStream(OpenFile(path).get(), Cookie(3),
                     zenmo::Make<Excerpt>(9 * kUnitsPerSecond, 0).get());
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 3"));
  // From second 9 of a file of ten seconds one second remains, 44100 frames, give or take a tenth.
  EXPECT_NEAR(ear.Heard().size(), kRate, kRate / 10);
}

TEST(Player, SaysThatItDoesNotKnowAFormat) {
  std::string text;
  while (text.size() < 64 * 1024) text += "This is no music. ";
  const std::string path = WriteFile("text.txt", text);
  Sink sink;
  auto player = CreatePlayer(&sink);
  player->OpenStream(OpenFile(path).get(), Cookie(4), nullptr);
  ASSERT_TRUE(sink.WaitFor("opening 4"));
  ASSERT_TRUE(sink.WaitFor("stopped 4"));
  // The wait for "stopped 4" has passed over "unrecognized 4", so the whole list is compared. It
  // also shows that an unknown format is not told as an error.
  EXPECT_THAT(sink.EventNames(),
              ElementsAre("stopped 0", "opening 4", "unrecognized 4", "stopped 4"));
}

TEST(Player, PlaysATrackOfADsdFile) {
  // 2822400 is 64 times 44100, the rate of DSD64.
  const auto sound = playcore::Modulate(playcore::Tone(440, 0.5), 2822400);
  const std::string path = WriteFile("tone.dsf", playcore::MakeDsf(sound));
  Sink sink;
  auto player = CreatePlayer(&sink);
  // A missing file is refused by the return value at once, and the player can still open another
  // one with the same cookie.
  EXPECT_FALSE(player->OpenDisc(L"/missing", Cookie(14), nullptr));
  ASSERT_TRUE(player->OpenDisc(base::UTF8ToWide(path).c_str(), Cookie(14), nullptr));
  player->Play();
  EXPECT_TRUE(sink.WaitFor("ended 14"));
}

// A host's stream of which a test overrides what it is about.
class EmptyStream : public zenmo::Implements<ISourceStream> {
 public:
  HRESULT Abort() override { return S_OK; }
  HRESULT ClearAbort() override { return S_OK; }
  // Promises bytes that Read never gives, and IsEOF denies the end, so that a player has reason to
  // go on reading. The derived streams replace Read.
  HRESULT GetSize(int64_t* size) override {
    *size = 1'000'000;
    return S_OK;
  }
  HRESULT GetPosition(int64_t* position) override {
    *position = 0;
    return S_OK;
  }
  HRESULT IsEOF(bool* eof) override {
    *eof = false;
    return S_OK;
  }
  HRESULT Read(void*, uint32_t, uint32_t* read) override {
    *read = 0;
    return S_OK;
  }
  HRESULT Seek(int64_t) override { return S_OK; }
};

TEST(Player, SurvivesAFaultInAStream) {
  class FaultyStream : public EmptyStream {
   public:
    // The undefined behaviour sanitizer would report the null pointer itself; the fault has to
    // happen and reach the player.
    __attribute__((no_sanitize("undefined"))) HRESULT Read(void*, uint32_t, uint32_t*) override {
      return *nowhere_;
    }

   private:
    // Volatile on both levels: the compiler may neither take the pointer for null beforehand nor
    // leave out the read.
    volatile HRESULT* volatile nowhere_ = nullptr;
  };
  class Faults : public zenmo::Implements<IExceptionSink> {
   public:
    void OnException(IExceptionRecord* record) override {
      code = record->GetExceptionPointers()->ExceptionRecord->ExceptionCode;
    }
    // Atomic because the fault is met where the stream is read, while the test looks at the code
    // from its own thread.
    std::atomic<DWORD> code{0};
  };
  auto faults = zenmo::Make<Faults>();
  // Fetched by number; ExportsByNumber holds 8 and 9 against the names.
  PlayCore().Get<decltype(SetExceptionSink)>(8)(faults.get());
  Sink sink;
  auto player = CreatePlayer(&sink);
  player->OpenStream(zenmo::Make<FaultyStream>().get(), Cookie(5), nullptr);
  EXPECT_TRUE(sink.WaitFor("error 5"));
  EXPECT_TRUE(sink.WaitFor("stopped 5"));
  EXPECT_EQ(faults->code, EXCEPTION_ACCESS_VIOLATION);
  EXPECT_EQ(sink.last_error(), static_cast<uint32_t>(E_FAIL));

  // The same player must still be able to play a proper song after the fault.
  player->OpenStream(OpenFile(MakeNoise(1)).get(), Cookie(6), nullptr);
  player->Play();
  EXPECT_TRUE(sink.WaitFor("ended 6"));
  player = nullptr;
  EXPECT_EQ(PlayCore().Get<decltype(ClearExceptionSink)>(9)(faults.get()), 1u);
}

// Its reads wait until Abort.
class StalledStream : public EmptyStream {
 public:
  HRESULT Abort() override {
    aborted_.Signal();
    return S_OK;
  }
  HRESULT ClearAbort() override {
    aborted_.Reset();
    return S_OK;
  }
  // Signals first, so that a test knows the player is inside the read before it goes on. Then two
  // gates must open: Abort opens the first, and may_end lets a test hold back a read that is
  // already aborted.
  HRESULT Read(void*, uint32_t, uint32_t* read) override {
    *read = 0;
    reading.Signal();
    aborted_.Wait();
    may_end.Wait();
    return E_ABORT;
  }
  // Resets itself, so each Wait in a test stands for one new read. The other two events stay as
  // they are until they are reset: may_end is open unless a test closes it, and aborted_ stays set
  // until ClearAbort.
  base::WaitableEvent reading{false, false};
  base::WaitableEvent may_end{true, true};  // an aborted read

 private:
  base::WaitableEvent aborted_{true, false};
};

TEST(Player, StopEndsAReadThatWaits) {
  Sink sink;
  auto player = CreatePlayer(&sink);
  auto stream = zenmo::Make<StalledStream>();
  // The second time the stream is still aborted from the first.
  for (intptr_t cookie : {7, 8}) {
    player->OpenStream(stream.get(), Cookie(cookie), nullptr);
    // A Stop that came before the read would not show that it can end one.
    stream->reading.Wait();
    player->Stop();  // nothing else would ever end the read
    EXPECT_TRUE(sink.WaitFor("stopped " + std::to_string(cookie)));
  }
  player->OpenStream(stream.get(), Cookie(9), nullptr);
  stream->reading.Wait();
  player = nullptr;  // ends the read, and the player's thread
  // There is no wait here: the last event must have been told by the time the release returns.
  EXPECT_EQ(sink.events().back().name, "stopped 9");
  // Nothing is wrong with the song.
  EXPECT_THAT(sink.EventNames(), Each(AnyOf(StartsWith("opening"), StartsWith("stopped"))));
}

TEST(Player, OfSeveralOpensThatWaitOnlyTheLastIsCarriedOut) {
  Sink sink;
  auto player = CreatePlayer(&sink);
  auto stalled = zenmo::Make<StalledStream>();
  // Keeps the first read from returning even when it is aborted, so that the next three opens pile
  // up behind it.
  stalled->may_end.Reset();
  const std::string path = MakeNoise(1);
  player->OpenStream(stalled.get(), Cookie(10), nullptr);
  stalled->reading.Wait();
  sink.WaitFor("opening 10");
  for (intptr_t cookie : {11, 12, 13}) {
    player->OpenStream(OpenFile(path).get(), Cookie(cookie), nullptr);
  }
  // Only now can the player go on, and it finds 11 and 12 already replaced by 13.
  stalled->may_end.Signal();
  ASSERT_TRUE(sink.WaitFor("opened 13"));
  std::set<std::string> openings;
  for (const std::string& name : sink.EventNames()) {
    if (name.starts_with("opening")) openings.insert(name);
  }
  EXPECT_THAT(openings, ElementsAre("opening 10", "opening 13"));
}

TEST(Player, KeepsItsSettingsWithinTheirLimits) {
  Sink sink;
  auto player = CreatePlayer(&sink);
  EXPECT_EQ(player->GetVolume(), 100);
  player->SetVolume(250);
  EXPECT_EQ(player->GetVolume(), 200);
  player->SetVolume(-5);
  EXPECT_EQ(player->GetVolume(), 0);
  // Any number but 0 mutes, and the event passes on the 2 as it was given.
  player->SetMute(2);
  EXPECT_TRUE(player->GetMute());
  player->SetBalance(150);
  EXPECT_EQ(player->GetBalance(), 100);
  player->SetPitch(-250);
  EXPECT_EQ(player->GetPitch(), -100);
  // The volume is told after it was limited, 200 and not 250. Balance and pitch send no event, and
  // without an open there is no "stopped 0" either.
  EXPECT_THAT(sink.EventNames(), ElementsAre("volume 200", "volume 0", "mute 2"));
}

TEST(Player, TwoPlayTogetherAndOneMayGo) {
  const std::string path = MakeNoise(3);
  Sink sinks[2];
  scoped_refptr<ICorePlayer2> players[] = {CreatePlayer(&sinks[0]), CreatePlayer(&sinks[1])};
  for (int i = 0; i < 2; ++i) {
    players[i]->OpenStream(OpenFile(path).get(), Cookie(i), nullptr);
    players[i]->Play();
    ASSERT_TRUE(sinks[i].WaitFor("playing " + std::to_string(i)));
  }
  // The first player goes while both are playing, so whatever they share must last for the second.
  players[0] = nullptr;
  EXPECT_TRUE(sinks[1].WaitFor("ended 1"));
}

TEST(Player, PlaysOnAfterAnyOrderOfCommands) {
  const std::string path = MakeNoise(3);
  Sink sink;
  auto player = CreatePlayer(&sink);
  auto stream = OpenFile(path);
  // A fixed seed gives the same commands in each run, though their timing may differ.
  std::mt19937 random(4);
  PlayInfo info;
  for (int i = 0; i < 300; ++i) {
    // 7 and 8 both fall to the default, so Play comes twice as often as any other command.
    switch (random() % 9) {
      case 0: player->OpenStream(stream.get(), Cookie(1), nullptr); break;
      case 1: player->Stop(); break;
      case 2: player->Pause(); break;
      case 3: player->Seek(random() % (3 * kUnitsPerSecond)); break;
      case 4: player->FlushPendingAudioData(); break;
      case 5: player->GetPlayInfo(&info); break;
      case 6: std::this_thread::sleep_for(std::chrono::milliseconds(random() % 20)); break;
      default: player->Play();
    }
  }
  // A new cookie, so that no "ended 1" left from the commands before can satisfy the wait.
  player->OpenStream(stream.get(), Cookie(2), nullptr);
  player->Play();
  EXPECT_TRUE(sink.WaitFor("ended 2"));
}

TEST(Player, ExportsByNumber) {
  const char* names[] = {"ReservedExport5",   "SetExceptionSink",           "ClearExceptionSink",
                         "GetPlayerSettings", "GetPlaybackStallStatistics", "GetPlayedSeconds"};
  const int numbers[] = {5, 8, 9, 10, 11, 12};
  for (int i = 0; i < 6; ++i) {
    // Checked first, since two lookups that both fail would give equal null pointers below.
    ASSERT_NE(PlayCore().GetFunctionPointer(names[i]), nullptr) << names[i];
    EXPECT_EQ(PlayCore().GetFunctionPointer(names[i]), PlayCore().GetFunctionPointer(numbers[i]));
  }
}

}  // namespace
