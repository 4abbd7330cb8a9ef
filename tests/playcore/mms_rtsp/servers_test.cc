// Our MMS and RTSP servers, heard by the decoder object and by ffmpeg; and VLC's.
#include <gmock/gmock.h>
#include <signal.h>

#include <algorithm>
#include <cmath>
#include <thread>

#include "platform/win32/child_process.h"
#include "playcore/include/time_stream_open.h"
#include "tests/playcore/sound_files.h"
#include "tests/playcore/streaming/streaming_host.h"
#include "tests/support/servers/microsocks.h"
#include "tests/support/servers/streaming/mms_servers.h"
#include "tests/support/servers/streaming/rtsp_servers.h"

namespace {

using namespace test;
using testing::Contains;
using testing::HasSubstr;

std::string Host(const auto& server) { return "127.0.0.1:" + std::to_string(server.port()); }
// A file that can't be decoded gives an empty string, so a comparison needs a check that there is
// sound at all.
std::string PcmOf(const std::string& path) { return Decode(path).value_or(Sound()).pcm; }

// A tone for each second: 400 Hz, 600 Hz and so on.
std::string MakeTones(const std::string& name, int seconds, int first = 0) {
  // The tone depends on the whole seconds only. With `first` at 2 a song begins at 800 Hz, which
  // continues one that has played 400 and 600 Hz.
  return MakeMedia(name, "-f lavfi -i 'aevalsrc=0.5*sin(2*PI*t*(400+200*floor(t+" +
                             std::to_string(first) + "))):s=44100' -ac 2 -t " +
                             std::to_string(seconds));
}

// The numbers of the tones that last 0.3 s, in their order.
std::vector<int> TonesIn(const std::string& pcm) {
  // A tenth of a second at 44,100 Hz.
  constexpr size_t kWindow = 4410;
  const auto* samples = reinterpret_cast<const int16_t*>(pcm.data());
  std::vector<int> tones;
  int last = -1, run = 0;
  // A frame has 4 bytes. The strict comparison leaves at least one frame behind the window, which
  // the last step of the inner loop reads.
  for (size_t at = 0; at + kWindow < pcm.size() / 4; at += kWindow) {
    int rises = 0;
    for (size_t i = at; i < at + kWindow; ++i)
      rises += samples[2 * i] < 0 && samples[2 * i + 2] >= 0;
    // A tone rises through zero a tenth as often in a window as in a second: 600 Hz gives 60
    // rises, 60 / 20 is 3, and less 2 that is tone 1. Silence gives -2. Rounding absorbs a rise
    // too many or too few at the edges.
    const int tone = static_cast<int>(std::lround(rises / 20.0)) - 2;
    // The exchange gives the tone of the window before and stores the new one in the same step.
    run = tone == std::exchange(last, tone) ? run + 1 : 1;
    // A tone is noted once, in its third window in a row, so mixed windows where two tones meet
    // are passed over. A tone that comes back after a silence isn't listed again.
    if (run == 3 && tone >= 0 && (tones.empty() || tones.back() != tone)) tones.push_back(tone);
  }
  return tones;
}

struct Heard {
  std::string pcm;
  // True from the start, so an address that can't be opened counts as failed.
  bool failed = true;
};

// Opens the address with a decoder of its own and reads to the end, without a player or an output.
Heard Hear(const std::string& url) {
  scoped_refptr<IDecoderEx> decoder;
  PlayCore().Get<decltype(CreateDecoderEx)>("CreateDecoderEx")(decoder.Receive());
  Heard heard;
  if (!decoder->Open(base::UTF8ToWide(url).c_str())) return heard;
  char block[4096];
  int count;
  while ((count = decoder->Read(block, sizeof(block))) > 0) heard.pcm.append(block, count);
  // Zero is the regular end and a negative count a failure. What was read before is kept either
  // way.
  heard.failed = count < 0;
  return heard;
}

// The song is whatever the server's constructor takes: one song for some servers, a list for
// others.
template <class Server>
void ExpectTheSoundOf(const std::string& path, const char* scheme, const auto& song) {
  const std::string expected = PcmOf(path);
  // Without sound in the reference, two empty results would pass as equal.
  ASSERT_GT(expected.size(), 10'000u);
  size_t session_size = 0;
  for (const bool in_single_bytes : {false, true}) {
    // The sound must not depend on how the server's bytes are split up on their way.
    Server server(song, {.in_single_bytes = in_single_bytes});
    const Heard heard = Hear(scheme + Host(server) + "/a");
    EXPECT_EQ(heard.pcm.size(), expected.size());
    // Compared as a truth value, so that a failure doesn't print the whole sound.
    EXPECT_TRUE(heard.pcm == expected);
    EXPECT_FALSE(heard.failed);
    session_size = server.wire.sent();
  }
  // The length of a whole session was measured above, so the cut falls at 60 percent of it, in the
  // midst of the sound. What came before has to be heard, and the end reported as a failure.
  Server cut(song, {.cut_at = session_size * 6 / 10});
  const Heard half = Hear(scheme + Host(cut) + "/a");
  EXPECT_GT(half.pcm.size(), expected.size() / 5);
  EXPECT_TRUE(half.failed);
}

class AsfServers : public testing::Test {
 protected:
  // Each member is made from the one before, so their order must stay.
  const std::string path_ = MakeTones("a.wma", 2);
  const AsfSong song_{ReadFile(path_)};
  const std::vector<AsfSong> playlist_{song_};
};

TEST_F(AsfServers, MmsOverTcp) { ExpectTheSoundOf<MmsTcpServer>(path_, "mmst://", song_); }
TEST_F(AsfServers, MmsOverHttp) { ExpectTheSoundOf<MmsHttpServer>(path_, "mmsh://", playlist_); }
TEST_F(AsfServers, Rtsp) { ExpectTheSoundOf<WmsRtspServer>(path_, "rtsp://", playlist_); }

// It doesn't end with the stream, so it takes only ten seconds of twenty.
TEST_F(AsfServers, AreUnderstoodByFfmpeg) {
  const auto decode = [](const std::string& input) {
    // A frame of this codec has 2,048 samples, so 215 of them are 9.98 seconds. Limiting the file
    // in the same way makes the two results comparable byte for byte.
    return ReadFile(MakeMedia("ten.raw", input + " -frames:a 215 -f s16le"));
  };
  const std::string path = MakeTones("long.wma", 20);
  const AsfSong song(ReadFile(path));
  const std::string expected = decode("-i " + path);
  MmsTcpServer tcp(song, {.for_ffmpeg = true});
  EXPECT_TRUE(decode("-i mmst://" + Host(tcp) + "/a") == expected);
  WmsRtspServer rtsp({song}, {.for_ffmpeg = true});
  EXPECT_TRUE(decode("-rtsp_transport tcp -i rtsp://" + Host(rtsp) + "/a") == expected);
}

TEST_F(AsfServers, PlayBothSongsOfAPlaylist) {
  // Its tones are 2 and 3, so a missing or repeated song shows in the list of tones.
  const AsfSong second(ReadFile(MakeTones("b.wma", 2, 2)));
  MmsHttpServer http({song_, second});
  WmsRtspServer rtsp({song_, second});
  // The flags of the first song are set to 1, which marks a broadcast in ASF.
  MmsHttpServer broadcast({AsfSong(song_).Set(AsfSong::kFlags, 1), second});
  for (const std::string& url :
       {"mmsh://" + Host(http), "rtsp://" + Host(rtsp), "mmsh://" + Host(broadcast)}) {
    const Heard heard = Hear(url);
    // Tones 0 and 1 are the first song's and 2 and 3 the second's.
    EXPECT_EQ(TonesIn(heard.pcm), (std::vector{0, 1, 2, 3})) << url;
    EXPECT_FALSE(heard.failed);
  }
  // Time runs on, and another format ends the song.
  const std::string other = ReadFile(MakeMedia("c.wma", "-f lavfi -i sine=r=22050 -t 1"));
  const std::string row = WriteFile("row.wma", song_.Padded() + second.Padded() + other);
  // 32,000,000 units of 100 ns are 3.2 s, which is 1.2 s into the second song, so only tone 3 is
  // left. The sine behind it would count as tone 0 if it were played.
  EXPECT_EQ(TonesIn(Decode(row, 32'000'000).value().pcm), std::vector{3});
}

TEST_F(AsfServers, HearATeardownAtAStop) {
  AsfSong long_song = song_;
  // Repeats the first packet until there are 190, so that the song is still being sent when the
  // player stops.
  long_song.packets.resize(190, song_.packets[0]);
  WmsRtspServer server({long_song});
  const auto sink = zenmo::Make<WaitingSink>();
  AddressPlayer player(sink.get());
  player.Play("mms://" + Host(server) + "/a");
  ASSERT_TRUE(sink->ServeUntil("playing 0"));
  player->Stop();
  // Asks for one request more each time until the latest is the teardown, as others may come
  // before it.
  for (size_t count = 5; !server.wire.WaitForRequests(count).back().starts_with("TEARDOWN");)
    ++count;
}

TEST(RealServer, GivesTheSoundOfTheFile) {
  // The second codec takes only 8,000 Hz, hence the rate.
  for (const char* codec : {"-c ac3", "-ar 8000 -c real_144"}) {
    SCOPED_TRACE(codec);
    const std::string path = MakeMedia("a.rm", std::string("-f lavfi -i sine -t 2 ") + codec);
    ExpectTheSoundOf<RealRtspServer>(path, "rtsp://", RealSong(ReadFile(path)));
  }
}

TEST(RealServer, GetsTheSameResponseFromFfmpeg) {
  RealRtspServer server(RealSong(ReadFile(MakeMedia("a.rm", "-f lavfi -i sine -t 1 -c ac3"))),
                        {.for_ffmpeg = true});
  const auto ffmpeg =
      ChildProcess::Start({"ffmpeg", "-nostdin", "-v", "quiet", "-rtsp_transport", "tcp", "-i",
                           "rtsp://" + Host(server) + "/a", "-f", "null", "-"});
  std::vector<std::string> heard;
  const auto is_play = [](const std::string& request) { return request.starts_with("PLAY"); };
  // The answer to the challenge is sent before PLAY, so by then the list holds it.
  while (std::ranges::none_of(heard, is_play))
    heard = server.wire.WaitForRequests(heard.size() + 1);
  // The sound isn't needed, so ffmpeg is ended by force. Waiting for it afterwards clears the
  // process away.
  kill(ffmpeg->id(), SIGKILL);
  ffmpeg->Wait();
  // The answer is computed from the server's challenge, so this fixed text also requires the
  // server to send the same challenge each time.
  EXPECT_THAT(
      heard,
      Contains(HasSubstr("RealChallenge2: d52601bf779e648297fbc1a2d20b5f8a01d0a8e3, sd=d0769cd5")));
}

// Broadcasts twelve tones in real time. "%d" in the output is its port.
class Vlc : public ServerProcess {
 public:
  // The text must contain "%d", since there is nothing to replace without it. The 2 is the length
  // of that mark.
  explicit Vlc(std::string output) {
    output.replace(output.find("%d"), 2, std::to_string(port()));
    // A home directory of its own keeps the user's VLC settings out of the test.
    Start({"env", "HOME=" + PathOf(""), "cvlc", "-I", "dummy", "--no-dbus", "--play-and-exit",
           "--rtsp-host=127.0.0.1", Write("a.wma", ReadFile(MakeTones("a.wma", 12))), "--sout",
           output});
  }
  // The port is open before there is anything to send.
  void WaitForHeader() const {
    // Up to 1000 tries with 10 ms between them, so the pauses alone come to ten seconds. A refused
    // connection ends the wait at once, with VLC's output in the message.
    for (int attempt = 0; attempt < 1000; ++attempt) {
      auto client = TcpConnection::Connect(port());
      if (!client) break;
      client->Send("GET / HTTP/1.0\r\nUser-Agent: NSPlayer\r\nPragma: no-cache\r\n\r\n");
      // In MMS over HTTP "$H" opens the chunk that holds the header, without which a player can't
      // begin.
      if (client->Read(600).find("$H") != std::string::npos) return;
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    throw std::runtime_error("VLC sends no header: " + Read("output"));
  }
};
constexpr char kMmsOutput[] = "#std{access=mmsh,mux=asfh,dst=127.0.0.1:%d}";

// A listener joins in the middle of the broadcast, so the first tone isn't known. From there on no
// tone may be missing, and the last must be 10 or 11 of 0 to 11.
void ExpectTonesToTheEnd(const std::string& pcm) {
  const std::vector<int> tones = TonesIn(pcm);
  // Stops here when there are too few tones, as the next line needs a last one.
  ASSERT_GE(tones.size(), 2u);
  EXPECT_GE(tones.back(), 10);
  for (size_t i = 1; i < tones.size(); ++i) EXPECT_EQ(tones[i], tones[i - 1] + 1);
}

TEST(VlcBroadcast, PlaysInTheExamplePlayer) {
  const std::string heard = PathForMedia("broadcast.wav");
  const Vlc vlc(kMmsOutput);
  // The broadcast runs in real time, so the player is started as soon as there is a header for it
  // to get.
  vlc.WaitForHeader();
  const auto play = ChildProcess::Start({"env", "ZENMO_SOUND=file:" + heard, "ZENMO_SCREEN=null",
                                         base::OwnModuleFolder().AsUTF8() + "/play",
                                         "http://" + Host(vlc) + "/"});
  play->Wait();
  EXPECT_EQ(play->exit_code(), 0);
  std::vector<uint32_t> frames = ReadFrames(heard);
  // Silence between pieces of sound would break the runs that TonesIn counts. A frame of 16-bit
  // stereo fits one 32-bit number, so a silent one is zero.
  std::erase(frames, 0u);  // the waits
  ExpectTonesToTheEnd({reinterpret_cast<const char*>(frames.data()), 4 * frames.size()});
}

TEST(VlcBroadcast, PlaysAsMmsThroughSocksAfterRtspIsRefused) {
  const auto sink = zenmo::Make<WaitingSink>();
  AddressPlayer player(sink.get());
  const auto config = zenmo::Query<IPlayerConfig>(player.operator->());
  Microsocks proxy;
  // Set through a player but used by the separate decoder in Hear, so the setting holds beyond
  // that player.
  config->SetProxy(base::UTF8ToWide(Host(proxy)).c_str(), 1, true);
  const Vlc vlc(kMmsOutput);
  vlc.WaitForHeader();
  const Heard heard = Hear("mms://" + Host(vlc) + "/");
  // Taken back before the checks, so that tests that follow don't go through a proxy that has
  // ended.
  config->SetProxy(L"", 0, false);
  EXPECT_FALSE(heard.failed);
  ExpectTonesToTheEnd(heard.pcm);
  // A direct connection would open no tunnel, so the count shows that the attempts went through
  // the proxy.
  EXPECT_EQ(proxy.WaitForTunnels(3).size(), 3u);
}

TEST(VlcBroadcast, ByRtspIsRefused) {
  auto* time_stream_open = PlayCore().Get<decltype(TimeStreamOpen)>(4);
  const Vlc vlc("#rtp{sdp=rtsp://127.0.0.1:%d/a}");
  // The function is fetched by its ordinal, and -1 is its answer for an address that it can't
  // open.
  EXPECT_EQ(time_stream_open(base::UTF8ToWide("rtsp://" + Host(vlc) + "/a").c_str()), -1);
}

}  // namespace
