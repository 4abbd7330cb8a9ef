// Songs that arrive too slowly, too late or not at all, as a player's host hears them.
#include <gmock/gmock.h>

#include <algorithm>

#include "playcore/include/player_config.h"
#include "playcore/sources/network/testing/host_download.h"
#include "tests/playcore/streaming/streaming_host.h"
#include "tests/support/media.h"
#include "tests/support/servers/nginx.h"

namespace {

using namespace test;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;

// Plays songs whose bytes come late and checks what a host is told and what is heard: events,
// waits with their percentages, positions and seconds of sound. The bytes come from a local server
// through an AddressPlayer, or from a HostDownload whose function says how many have arrived. Most
// tests fix that amount, start the player, serve its messages until something is reached, and then
// let more through. Amounts are shares of the file, so they match seconds of the song only
// roughly, while positions and seeks count in 100 ns. The stall count belongs to the player core
// and not to one player, so only differences of it mean anything.
int CountStalls() {
  int64_t units, milliseconds;
  int count = 0;
  PlayCore().Get<decltype(GetPlaybackStallStatistics)>(11)(&units, &milliseconds, &count);
  return count;
}

// ---- At 0.6 of real time

class SlowSong : public testing::TestWithParam<const char*> {
 protected:
  static constexpr int kSeconds = 10;

  // Called when the song has been started. A failed ASSERT leaves only this function and not the
  // test, so the tests call it last.
  void ExpectWaitsAndTheWholeSong() {
    ASSERT_TRUE(sink_.ServeUntil("ended 0"));
    EXPECT_THAT(sink_.EventNames(), Not(Contains("error 0")));
    EXPECT_NEAR(SecondsOfSound(sink_.ear), kSeconds, 0.15);

    const std::vector<WaitingSink::Wait> waits = sink_.waits();
    ASSERT_FALSE(waits.empty());
    int long_waits = 0;
    for (size_t i = 0; i < waits.size(); ++i) {
      // The first wait gathers so little that the second may follow before anything is heard.
      const std::vector<int64_t>& told = waits[i].percentages;
      // In the first wait the percentages may fall back once: for 0, 40, 0, 50 the check starts at
      // the second 0. Later waits must not fall at all.
      const auto rest = i == 0 ? std::ranges::is_sorted_until(told) : told.begin();
      EXPECT_TRUE(std::is_sorted(rest, told.end()));
      EXPECT_LT(waits[i].percentages.back(), 100);
      ASSERT_FALSE(waits[i].end.is_null());
      long_waits += (waits[i].end - waits[i].begin).InSecondsF() > 2.5;
      // With 4 s in hand it plays at least until 0.6 s are left.
      if (i >= 2) {
        // 4 - 0.6 = 3.4 s at the least, and more by what arrives during the playing. The second
        // wait is the first one sure to have gathered the full amount, so the distances count from
        // there.
        EXPECT_GT(waits[i].position - waits[i - 1].position, 3.4);
      }
    }
    EXPECT_GE(long_waits, 1);
    // Percentages that never change would pass as sorted above; here at least one wait has to show
    // a real rise.
    EXPECT_TRUE(std::ranges::any_of(waits, [](const WaitingSink::Wait& wait) {
      return std::ranges::adjacent_find(wait.percentages, std::less()) != wait.percentages.end();
    }));
    // The open counts as a wait too.
    EXPECT_GE(CountStalls() - stalls_before_, long_waits);
    // Short waits may be counted as stalls or not, so the number is only held between two bounds.
    EXPECT_LE(CountStalls() - stalls_before_, std::ssize(waits) + 1);

    // On a busy machine the sound goes on before we have looked at some of them.
    std::vector<double> leads = sink_.leads();
    // Sorted, so that the one in the middle is the median: a few late looks may lag far behind
    // without failing the test, but no lead may be too great.
    std::ranges::sort(leads);
    RecordProperty("leads", std::to_string(leads.front()) + " to " + std::to_string(leads.back()));
    EXPECT_LT(leads.back(), 0.15);
    EXPECT_GT(leads[leads.size() / 2], -0.15);
  }

  // Taken when the fixture is built, before its song is played, so stalls of earlier tests don't
  // count.
  const int stalls_before_ = CountStalls();
  const std::string song_ = ReadFile(MakeSteadySong(std::string("slow.") + GetParam(), kSeconds));
  // Six tenths of the song's average rate: 160000 bytes in 10 s would give 9600 bytes per second.
  // Uses song_, and so must stay behind it.
  const int64_t bytes_per_second_ = std::ssize(song_) * 6 / 10 / kSeconds;
  WaitingSink sink_;
};

TEST_P(SlowSong, PausesAndGoesOnFromAServer) {
  Nginx nginx({.directives = "limit_rate " + std::to_string(bytes_per_second_) + ";"});
  nginx.Put("song", song_);
  AddressPlayer player(&sink_);
  player.Play(nginx.Url("/song"));
  ExpectWaitsAndTheWholeSong();
}

TEST_P(SlowSong, PausesAndGoesOnFromTheHostsDownload) {
  const auto player = CreatePlayer(&sink_);
  // The stopwatch is started as the function is made, and the number of arrived bytes grows from
  // then on whether or not anybody reads.
  const auto download = zenmo::Make<HostDownload>(song_, [this, watch = Stopwatch()] {
    return static_cast<int64_t>(watch.seconds() * bytes_per_second_);
  });
  player->OpenP2PStream(download.get(), nullptr, nullptr);
  player->Play();
  ExpectWaitsAndTheWholeSong();
}
INSTANTIATE_TEST_SUITE_P(Formats, SlowSong, testing::Values("mp3", "flac"),
                         [](const auto& info) { return info.param; });

TEST(ArrivingSong, IsScannedAheadThroughTheHostsBufferedReads) {
  // With a variable bit rate and no Xing header, neither the size nor the start of the file gives
  // the exact length; it takes a scan of the frames.
  const std::string song = ReadFile(MakeSteadySong("scanned.mp3", 60, "-q:a 5 -write_xing 0"));
  // The last quarter never arrives, so the scan has to make do with what is there.
  const auto download = zenmo::Make<HostDownload>(song, [&] { return std::ssize(song) * 3 / 4; });
  Sink sink;
  const auto player = CreatePlayer(&sink);
  player->OpenP2PStream(download.get(), nullptr, nullptr);
  player->Play();
  ASSERT_TRUE(sink.WaitFor("playing 0", 60));
  EXPECT_TRUE(ServeMessagesUntil([&] { return download->buffered_reads > 0; },
                                 base::TimeDelta::FromSeconds(30)));
}

TEST(ArrivingSong, GoesOnWhenItsDeviceIsChangedInAWaitForData) {
  const std::string song = ReadFile(MakeSteadySong("moved.mp3", 10));
  // Half of the song lets the player run dry near 5 s.
  std::atomic<int64_t> arrived{std::ssize(song) / 2};
  const auto download = zenmo::Make<HostDownload>(song, [&] { return arrived.load(); });
  WaitingSink sink;
  const auto player = CreatePlayer(&sink);
  player->OpenP2PStream(download.get(), nullptr, nullptr);
  player->Play();
  // Only a wait behind 3 s is the one meant; those at the start, before sound has been gathered,
  // are passed over.
  const auto waits = [&] { return !sink.waits().empty() && sink.waits().back().position > 3; };
  ASSERT_TRUE(ServeMessagesUntil(waits));
  const auto config = zenmo::Query<IPlayerConfig2>(player);
  EXPECT_TRUE(config->SelectOutputDevice(L"WASAPI:File"));
  // The rest arrives only after the change of device, so the player has to resume on the new one.
  arrived = INT64_MAX;
  EXPECT_TRUE(sink.ServeUntil("ended 0"));
  config->SelectOutputDevice(L"Default DirectSound Device");
}

TEST(ArrivingSong, TellsItsLengthOnceItIsWhole) {
  // The first seconds are quiet, and so take fewer bytes than the others.
  GatedServer server(ReadFile(
      MakeMedia("quiet.ogg", "-f lavfi -i anoisesrc=r=44100:a=0.3:seed=1:d=12 -af adelay=8000")));
  server.Allow(0.5);
  WaitingSink sink;
  AddressPlayer player(&sink);
  player.Play(server.Url());
  ASSERT_TRUE(sink.ServeUntil("playing 0"));
  const auto is_right = [&] {
    PlayInfo info{};
    player->GetPlayInfo(&info);
    // 8 s of silence and 12 s of noise make 20 s, here in units of 100 ns with 0.1 s to spare
    // either way.
    return std::abs(info.duration - 200'000'000) < 1'000'000;
  };
  // Half of the bytes must lead to a wrong length first, or the check after the rest has come
  // would prove nothing.
  EXPECT_FALSE(is_right());
  server.Allow(1);
  EXPECT_TRUE(ServeMessagesUntil(is_right));
}

// ---- Seeks and excerpts

TEST(ArrivingSong, SoundsFromItsFirstSecondsAndSeeksAsFarAsItHasCome) {
  PlayCore();
  // Four of its seconds are what arrives in two at twice real time.
  GatedServer server(ReadFile(MakeSteadySong("long.ogg", 300, "-ar 16000 -ac 1")));
  server.Allow(4.0 / 300);
  WaitingSink sink;
  AddressPlayer player(&sink);
  player.Play(server.Url());
  ASSERT_TRUE(sink.ServeUntilPosition(0.3));

  server.Allow(40.0 / 300);
  // To 30 s, within the 40 s now let through, and then back to 10 s.
  player->Seek(300'000'000);
  ASSERT_TRUE(sink.ServeUntilPosition(30.5, 35));
  player->Seek(100'000'000);
  ASSERT_TRUE(sink.ServeUntilPosition(10.5, 15));

  // 60 s lies behind all that has come. The seek is accepted and the player waits there.
  player->Seek(600'000'000);
  ASSERT_TRUE(sink.ServeUntilPosition(60));
  const size_t told = sink.positions().size();
  // Thirty more reports of the position show that the player is still alive while it waits; the
  // last of them must not have moved on by half a second.
  ASSERT_TRUE(ServeMessagesUntil([&] { return sink.positions().size() > told + 30; }));
  EXPECT_LT(sink.positions().back(), 605'000'000);
  server.Allow(70.0 / 300);
  ASSERT_TRUE(sink.ServeUntilPosition(60.5, 65));
  // Running out of data in the middle of the song must not be taken for its end.
  EXPECT_THAT(sink.EventNames(), Not(Contains("ended 0")));
}

TEST(ArrivingSong, EndsAnExcerptAtItsEndWithoutAnErrorForWhatLiesBehind) {
  PlayCore();
  for (const char* name : {"excerpt.mp3", "excerpt.flac"}) {
    SCOPED_TRACE(name);
    GatedServer server(ReadFile(MakeSteadySong(name, 10)));
    server.Allow(0.4);
    server.Break();
    WaitingSink sink;
    AddressPlayer player(&sink);
    // The excerpt goes from 2 s to 3.5 s. About 4 s arrive before the break, so all of it is there
    // and the failure lies behind its end.
    player.Play(server.Url(), zenmo::Make<Excerpt>(20'000'000, 35'000'000).get());
    ASSERT_TRUE(sink.ServeUntil("ended 0"));
    EXPECT_THAT(sink.EventNames(), Not(Contains("error 0")));
    EXPECT_NEAR(SecondsOfSound(sink.ear), 1.5, 0.2);
  }
}

// ---- Servers that fail

TEST(ArrivingSong, PlaysWhatHasComeOfABrokenDownloadAndThenTellsOfIt) {
  PlayCore();
  GatedServer server(ReadFile(MakeSteadySong("cut.wav", 10)));
  server.Allow(0.5);
  server.Break();
  // Errors reach the sinks of all players.
  Sink other_sink;
  const auto other_player = CreatePlayer(&other_sink);
  WaitingSink sink;
  AddressPlayer player(&sink);
  player.Play(server.Url());
  ASSERT_TRUE(sink.ServeUntil("ended 0"));
  // The last event is "ended 0", so this is the one right before it: first the error is told, then
  // the end.
  EXPECT_EQ(sink.EventNames().end()[-2], "error 0");
  EXPECT_EQ(other_sink.last_error(), static_cast<uint32_t>(E_FAIL));
  EXPECT_NEAR(SecondsOfSound(sink.ear), 5, 0.1);
}

// A wait for the server would take 15 s.
TEST(SilentServer, HoldsUpNeitherAStopNorTheRelease) {
  PlayCore();
  ScriptedServer server(ScriptedServer::StaySilent);
  WaitingSink sink;
  AddressPlayer player(&sink);
  player.Play(server.Url());
  // The stop must come while the player waits for an answer, so the test goes on only when the
  // request has arrived.
  server.WaitForRequests(1);
  const Stopwatch watch;
  player->Stop();
  ASSERT_TRUE(sink.ServeUntil("stopped 0"));
  // Stopping must also hang up, and not just leave the connection to its time limit.
  server.WaitForEnds(1);

  player.Play(server.Url());
  // Stopped at once, possibly before the connection is made.
  player->Stop();
  ASSERT_TRUE(sink.ServeUntil("stopped 0"));
  player.Play(server.Url("/last"));
  // The play that was stopped at once may have sent a request or not, so the one for /last can be
  // the second or the third; the loop goes on until it is the latest.
  size_t requests = 2;
  while (server.WaitForRequests(requests).back().target != "/last") ++requests;
  player.Release();
  RecordProperty("milliseconds", static_cast<int>(watch.seconds() * 1000));
  // Two stops and the release together stay below a single time limit.
  EXPECT_LT(watch.seconds(), 15);
}

TEST(DeadAddress, GivesNoSongAndTheNextOpenWorks) {
  PlayCore();
  const ReservedPort closed;
  Nginx nginx;
  // Stored as the index page of a folder and asked for as /good/, so only the content tells that
  // it is a WAV file.
  nginx.Put("good/index.html", ReadFile(MakeSteadySong("good.wav", 1)));
  ScriptedServer endless([](const HttpRequest&, TcpConnection& client) {
    client.Send("HTTP/1.0 200 OK\r\n");
    // The headers never end. The loop stops when sending fails, which is when the player has hung
    // up.
    while (client.Send("And: so on, and so on, and so on, and so on\r\n")) {
    }
    return ScriptedServer::kClose;
  });
  WaitingSink sink;
  AddressPlayer player(&sink);
  // A refused connection, an answer of 404 and headers without end, all on the same player.
  for (const std::string& url : {"http://127.0.0.1:" + std::to_string(closed.number()),
                                 nginx.Url("/missing"), endless.Url()}) {
    player.Play(url);
    ASSERT_TRUE(sink.ServeUntil("stopped 0"));
  }
  // The exact list shows that none of the three was told as playing or as an error.
  EXPECT_THAT(sink.EventNames(), ElementsAre("stopped 0", "stopped 0", "stopped 0"));
  player.Play(nginx.Url("/good/"));
  ASSERT_TRUE(sink.ServeUntil("ended 0"));
  EXPECT_THAT(sink.EventNames(), Not(Contains("error 0")));
  // The server's first request was the one for /missing, the second is the song.
  EXPECT_EQ(nginx.WaitForRequests(2).back().status, 200);
}

TEST(HostsDownload, NeedsNotItsMiddleToPlayItsBeginningAndItsEnd) {
  PlayCore();
  for (const char* name : {"holed.m4a", "holed.mp3"}) {  // ffmpeg puts the index of an M4A last
    SCOPED_TRACE(name);
    const std::string song = ReadFile(MakeSteadySong(name, 60));
    const auto download = zenmo::Make<HostDownload>(song, [&] { return std::ssize(song) / 3; });
    // The first and the last third are there; the middle, from 20 s to 40 s, never comes. A read
    // of it would wait for good.
    download->end_from = std::ssize(song) * 2 / 3;
    WaitingSink sink;
    const auto player = CreatePlayer(&sink);
    player->OpenP2PStream(download.get(), nullptr, nullptr);
    player->Play();
    ASSERT_TRUE(sink.ServeUntilPosition(0.3));
    // 58 s lies in the last third, so the song can play on to its end.
    player->Seek(580'000'000);
    ASSERT_TRUE(sink.ServeUntil("ended 0"));
  }
}

TEST(HostsDownload, IsLetGoWhetherOrNotAReadHasWaited) {
  for (const char* name : {"held.mp3", "held.flac"}) {
    // With 0 bytes a read waits during the open, so the song gets no further than "opening 0";
    // with 100000 there is enough to start, and with the largest number no read has to wait.
    for (const int64_t arrived : {int64_t{0}, int64_t{100'000}, INT64_MAX}) {
      SCOPED_TRACE(name + std::to_string(arrived));
      const auto download =
          zenmo::Make<HostDownload>(ReadFile(MakeSteadySong(name, 10)), [=] { return arrived; });
      Sink sink;
      auto player = CreatePlayer(&sink);
      player->OpenP2PStream(download.get(), nullptr, nullptr);
      player->Play();
      ASSERT_TRUE(sink.WaitFor(arrived > 0 ? "playing 0" : "opening 0", 60));
      player = nullptr;
      // AddRef returns the new count: 2 means that only the test's own reference was left, so the
      // player has let go of the download along with itself. The Release takes the extra one back.
      EXPECT_EQ(download->AddRef(), 2u);
      download->Release();
    }
  }
}

}  // namespace
