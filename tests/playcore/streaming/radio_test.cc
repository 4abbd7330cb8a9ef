// The example player on addresses, and radio of Ogg songs.
#include <gmock/gmock.h>
#include <signal.h>

#include "platform/win32/child_process.h"
#include "playcore/sources/network/testing/host_download.h"
#include "tests/playcore/streaming/streaming_host.h"
#include "tests/support/media.h"
#include "tests/support/servers/icecast.h"
#include "tests/support/servers/nginx.h"

namespace {

using namespace test;
using testing::HasSubstr;
using testing::Not;

// Ends with the test.
class Program {
 public:
  // What it prints goes into a file of that name.
  Program(const std::string& name, const std::string& command)
      : output_(WriteFile(name, "")),
        process_(ChildProcess::Start({"sh", "-c", "exec " + command + " >" + output_ + " 2>&1"})) {}
  ~Program() { Kill(); }

  std::string Output() const { return ReadFile(output_); }
  // False when the program ends first.
  bool WaitForOutput(const std::string& text) {
    // The wait for the program's end doubles as the pause of 10 ms between two looks at the file.
    while (Output().find(text) == std::string::npos) {
      if (process_->Wait(base::TimeDelta::FromMilliseconds(10))) return false;
    }
    return true;
  }
  // Empty when the program still runs after 60 s, so a comparison with an exit code fails instead
  // of hanging.
  std::optional<int> WaitForExit() {
    process_->Wait(base::TimeDelta::FromSeconds(60));
    return process_->exit_code();
  }
  void Kill() {
    // A program that has been waited for has given up its process id, which may belong to another
    // by now, so only a running one gets the signal. The exec in the constructor makes that id the
    // program's own and not the shell's.
    if (!process_->exit_code()) kill(process_->id(), SIGKILL);
    process_->Wait();
  }

 private:
  // Must stay in front of process_: members are set up in this order, and the command line for the
  // process contains this path.
  const std::string output_;
  const std::unique_ptr<ChildProcess> process_;
};

// A Program can be neither copied nor moved; the return builds it right in the caller's variable.
// Each call empties and uses the same play.txt, so one player must be done before the next starts.
Program Play(const std::string& url) {
  return Program("play.txt", "env ZENMO_SOUND=null ZENMO_SCREEN=null " +
                                 base::OwnModuleFolder().AsUTF8() + "/play " + url);
}

struct Station {
  const char* format;
  const char* content_type;
  bool through_playlist;
};
void PrintTo(const Station& station, std::ostream* out) { *out << station.format; }

class Radio : public testing::TestWithParam<Station> {};

TEST_P(Radio, PlaysFromTheBurstOnAndEndsWithItsSource) {
  const auto [format, content_type, through_playlist] = GetParam();
  const std::string song = MakeSteadySong(std::string("radio.") + format, 40, "-b:a 128k");
  Icecast icecast;
  // -re sends the song at the pace of its playing, so the 40 s are still under way when the source
  // is killed below.
  Program source("source.txt", "ffmpeg -nostdin -re -i " + song + " -c copy -content_type " +
                                   content_type + " -f " + format + " " +
                                   icecast.SourceUrl("/radio"));
  icecast.WaitForBurst("/radio");
  Nginx nginx;
  // A playlist on another server that leads to the station; only the case with through_playlist
  // opens it.
  nginx.Put("radio.asx", "<asx><entry><ref href=\"" + icecast.Url("/radio") + "\"/></entry></asx>");

  const Stopwatch watch;
  Program play = Play(through_playlist ? nginx.Url("/radio.asx") : icecast.Url("/radio"));
  ASSERT_TRUE(play.WaitForOutput("\r0:00")) << play.Output();
  RecordProperty("milliseconds_to_sound", static_cast<int>(watch.seconds() * 1000));
  source.Kill();
  EXPECT_EQ(play.WaitForExit(), 0);
  EXPECT_THAT(play.Output(), HasSubstr("Ended"));
  // The player shows " of " and the length for a song whose length it knows, as in the last test
  // here; a station has none.
  EXPECT_THAT(play.Output(), Not(HasSubstr(" of ")));
}
INSTANTIATE_TEST_SUITE_P(Formats, Radio,
                         testing::Values(Station{"mp3", "audio/mpeg", true},
                                         Station{"ogg", "application/ogg", false}),
                         [](const auto& info) { return info.param.format; });

// Each song has headers, times and a serial number of its own, and the first one is joined after 30
// seconds.
TEST(OggRadio, PlaysOnFromSongToSongAlsoAfterAFlush) {
  std::string radio;
  for (const std::string song : {"joined.ogg", "second.ogg", "third.ogg", "fourth.ogg"}) {
    const std::string start = song == "joined.ogg" ? "30" : "0";
    // The offset lets the times of the first song start at 30 s, as for a listener who joins late,
    // while the others start at 0. Pages of 0.1 s keep the steps in which sound arrives small.
    radio += ReadFile(MakeSteadySong(song, 2, "-page_duration 100000 -output_ts_offset " + start));
  }
  // One byte short of everything, so the download isn't complete until the test says so.
  std::atomic<int64_t> arrived{std::ssize(radio) - 1};
  const auto download = zenmo::Make<HostDownload>(radio, [&] { return arrived.load(); });
  WaitingSink sink;
  const auto player = CreatePlayer(&sink);
  player->OpenP2PStream(download.get(), nullptr, nullptr);
  player->Play();
  ASSERT_TRUE(sink.ServeUntilPosition(5));
  // Four songs of 2 s each: the flush at 5 s falls into the third, and 6.5 s is reached only if
  // the player finds its way into the fourth.
  player->FlushPendingAudioData();
  ASSERT_TRUE(sink.ServeUntilPosition(6.5));
  arrived = INT64_MAX;
  ASSERT_TRUE(sink.ServeUntil("ended 0"));
  // Positions count in 100 ns. They run on over all four songs to 8 s, without the 30 s at which
  // the first one's times began.
  EXPECT_NEAR(sink.positions().back() / 1e7, 8, 0.2);
}

TEST(ExamplePlayer, NeedsNoMoreThanABurstOfRadioThatItJoinsInMidFrame) {
  // At 128 kbit/s these 65535 bytes are about 4 s of sound.
  const std::string burst =
      ReadFile(MakeSteadySong("burst.mp3", 10, "-b:a 128k")).substr(5001, 65'535);
  ScriptedServer station([&](const HttpRequest&, TcpConnection& client) {
    client.Send("ICY 200 OK\r\n\r\n" + burst);
    // Nothing follows the burst, but the connection stays open, so a player that wants more before
    // it starts gets neither data nor an end.
    client.ReadToEnd();
    return ScriptedServer::kClose;
  });
  const Stopwatch watch;
  Program play = Play(station.Url());
  ASSERT_TRUE(play.WaitForOutput("\r0:00")) << play.Output();
  EXPECT_LT(watch.seconds(), 14);  // after 15 the download gives up, and any probe ends
}

TEST(ExamplePlayer, FailsForADeadAddressAndForABrokenDownload) {
  const ReservedPort closed;
  EXPECT_EQ(Play("http://127.0.0.1:" + std::to_string(closed.number())).WaitForExit(), 1);

  // The header of the WAV file tells the whole length, so the player shows 0:03 though only half
  // of the sound comes before the break.
  GatedServer server(ReadFile(MakeSteadySong("cut.wav", 3)));
  server.Allow(0.5);
  server.Break();
  Program play = Play(server.Url());
  EXPECT_EQ(play.WaitForExit(), 1);
  EXPECT_THAT(play.Output(), HasSubstr(" of 0:03"));
}

}  // namespace
