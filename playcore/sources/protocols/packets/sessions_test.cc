// The MMS and RTSP clients against our own servers: what they ask, and what they make of it.
#include <gmock/gmock.h>

#include <random>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "playcore/include/player_settings.h"
#include "playcore/sources/network/open_stream.h"
#include "playcore/sources/network/testing/short_limits.h"
#include "tests/support/media.h"
#include "tests/support/servers/streaming/mms_servers.h"
#include "tests/support/servers/streaming/rtsp_servers.h"
#include "tests/support/servers/tinyproxy.h"

namespace playcore {
namespace {

using namespace test;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

AsfSong Wma(const std::string& options = "") {
  return AsfSong(ReadFile(MakeMedia("a.wma", "-f lavfi -i sine -t 1 " + options)));
}
// Repeats the first packet until there are 450, enough for two keep-alives of the HTTP client,
// which sends one after every 200 frames that it counts.
AsfSong WmaOf450Packets() {
  AsfSong song = Wma();
  song.packets.resize(450, song.packets[0]);
  return song;
}
RealSong Real() { return RealSong(ReadFile(MakeMedia("a.rm", "-f lavfi -i sine -t 0.3 -c ac3"))); }

std::string Host(const auto& server) { return "127.0.0.1:" + std::to_string(server.port()); }

// What a whole download came to. A last_read of 0 is an end and -1 a failure, which the bytes
// alone wouldn't show.
struct Download {
  bool opened = false;
  std::string bytes;
  int last_read = 0;
  int64_t size = 0;
  bool is_incomplete = false;
};

Download Fetch(const std::string& url) {
  // Declared before the stream, so that it is destroyed after it: the stream is given its address.
  const StopSignal stop;
  const auto stream = OpenStream(base::UTF8ToWide(url), &stop);
  Download got;
  if (!(got.opened = stream != nullptr)) return got;
  char chunk[1000];
  while ((got.last_read = stream->Read(chunk, sizeof(chunk))) > 0)
    got.bytes.append(chunk, got.last_read);
  // Asked after the last read, because both can change on the way: a second playlist entry sets
  // the size back to 0, and the end of the stream makes it complete.
  got.size = stream->size();
  got.is_incomplete = stream->IsIncomplete(std::ssize(got.bytes));
  return got;
}

// Takes the text's bytes as they lie in memory, which is the little-endian order of the protocol
// on a little-endian machine. The two zeros at the end are the terminator.
std::string Utf16(std::u16string_view text) {
  return std::string(reinterpret_cast<const char*>(text.data()), 2 * text.size()) + '\0' + '\0';
}
std::string Lines(const std::vector<std::string>& lines) {
  std::string text;
  for (const std::string& line : lines) text += line + "\r\n";
  return text + "\r\n";
}

TEST(MmsOverTcp, IsTheThirdAttemptAndSendsItsCommands) {
  // The size is made up. It has to show in size(), while is_incomplete stays false because the
  // server tells the end, whatever number of bytes has come.
  const AsfSong song = Wma().Set(AsfSong::kFileSize, 1'000'000);
  MmsTcpServer server(song);
  const Download got = Fetch("mms://" + Host(server) + "/a b/歌");
  EXPECT_TRUE(got.bytes == song.Padded());
  EXPECT_EQ(got.size, 1'000'000);
  EXPECT_FALSE(got.is_incomplete);

  // Two attempts with other protocols and 14 commands. Of an attempt the server notes 4 bytes,
  // "DESC" of the RTSP client and "GET " of the HTTP client.
  const std::vector<std::string> heard = server.wire.WaitForRequests(16);
  EXPECT_EQ(heard[0] + heard[1], "DESCGET ");
  std::vector<uint64_t> commands;
  // A command that comes again overwrites its tail. Those looked at below come once; just 0x1B is
  // repeated.
  std::map<uint64_t, std::string> tails;  // from the prefixes on
  for (size_t i = 2; i < heard.size(); ++i) {
    const size_t size = heard[i].size();
    // From byte 8 on: the bytes behind the first 16, "MMS ", the same length in units of 8, the
    // command's number counted from 0, and the units without two more. The start command has 72
    // bytes, which gives 56, 7 and 5.
    EXPECT_EQ(heard[i].substr(8, 28), LittleEndian(size - 16, 4) + "MMS " +
                                          LittleEndian(size / 8 - 2, 4) + LittleEndian(i - 2, 12) +
                                          LittleEndian(size / 8 - 4, 4));
    EXPECT_EQ(LittleEndianAt(heard[i], 38, 2), 3u);
    commands.push_back(LittleEndianAt(heard[i], 36, 2));
    tails[commands.back()] = heard[i].substr(40);
  }
  // MmsTcpStream itself sends the six others, in the order of its Start; the 0x1B between them
  // come from the channel.
  EXPECT_THAT(commands,
              ElementsAre(1, 0x1B, 2, 0x1B, 5, 0x1B, 0x15, 0x1B, 0x1B, 0x33, 0x1B, 7, 0x1B, 0x1B));
  // The first 8 bytes are both prefixes read as one number: 0, then 0x0004000B.
  EXPECT_THAT(tails[1],
              StartsWith(LittleEndian(0x0004000BULL << 32, 8) +
                         Utf16(u"\x1C\x03NSPlayer/7.0.0.1956; "
                               u"{33715801-BAB3-9D85-24E9-03B90328270A}; Host: 127.0.0.1")));
  // The 16 zeros are the two prefixes and the 8 that OpenFile writes. The 6 at the end pad the
  // tail to a multiple of 8: 16 + 4 + 46 + 6 = 72.
  EXPECT_EQ(tails[2], std::string(16, 0) + LittleEndian(2, 4) +
                          Utf16(u"\\\\192.168.0.1\\TCP\\1037") + std::string(6, 0));
  EXPECT_EQ(tails[5], std::string(16, 0) + Utf16(u"a b/歌") + std::string(4, 0));
  EXPECT_EQ(tails[0x15], LittleEndian(1, 40) + LittleEndian(2, 8));
  // The list of the single stream is FF FF 01 00 00 00. Its first 4 bytes are the second prefix,
  // 0x1FFFF; behind it come the other 2 and 6 of padding.
  EXPECT_EQ(tails[0x33], LittleEndian(1, 4) + LittleEndian(0x1FFFF, 12));
  EXPECT_EQ(tails[7], LittleEndian(1, 16) + std::string(8, '\xFF') + LittleEndian(4ULL << 32, 8));
}

// Which a download takes every 20 ms.
TEST(AsfServers, FillAChunkWithAllPacketsThatHaveCome) {
  // 450 packets of 200 bytes make 90,000, more than the five reads of 8192 below can use up, so a
  // short read can't come from the end of the song.
  AsfSong song = Wma("-packet_size 200");
  song.packets.resize(450, song.packets[0]);
  MmsTcpServer tcp(song);
  MmsHttpServer http({song});
  WmsRtspServer rtsp({song});
  const std::pair<std::string, Wire*> cases[] = {{"mmst://" + Host(tcp), &tcp.wire},
                                                 {"mmsh://" + Host(http), &http.wire},
                                                 {"rtsp://" + Host(rtsp), &rtsp.wire}};
  for (const auto& [url, wire] : cases) {
    const StopSignal stop;
    // Nothing is read until the server has sent 20,000 bytes, more than two chunks. A client that
    // gave one packet for each read would then return 200 bytes and not 8192.
    const auto stream = OpenStream(base::UTF8ToWide(url), &stop);
    ASSERT_TRUE(stream);
    while (wire->sent() < 20'000) std::this_thread::yield();
    // A busy system may hold back some of what was sent for a moment.
    char chunk[8192];
    int most = 0;
    for (int i = 0; i < 5; ++i) most = std::max<int>(most, stream->Read(chunk, sizeof(chunk)));
    EXPECT_EQ(most, 8192) << url;
  }
}

TEST(MmsOverHttp, DescribesPlaysAndKeepsAlive) {
  // The header's frame is counted with the 450 packets, so two keep-alives are expected behind the
  // two GET requests.
  const AsfSong song = WmaOf450Packets();
  MmsHttpServer server({song});
  EXPECT_TRUE(Fetch("mmsh://localhost:pw@" + Host(server)).bytes == song.Padded());
  const std::string common =
      " / HTTP/1.0\r\nAccept: */*\r\nUser-Agent: NSPlayer/11.08.0005.0000\r\n"
      "Authorization: Basic bG9jYWxob3N0OnB3\r\nHost: 127.0.0.1\r\n"
      "Pragma: xclientGuid={00000000-0000-0000-0000-000000000000}";
  const std::string range =
      "Pragma: no-cache,rate=1.000,stream-time=0,stream-offset=4294967295:4294967295,"
      "packet-num=4294967295,max-duration=0";
  // Larger than INT32_MAX, so it comes back right only if the client keeps it unsigned. The first
  // request goes without it, as the server hasn't given it yet.
  const std::string id = "Pragma: client-id=3320437311";
  const std::string keep_alive =
      Lines({"POST" + common, id, "Pragma: xKeepAliveInPause=1", "Connection: Keep-Alive"});
  EXPECT_THAT(
      server.wire.WaitForRequests(4),
      ElementsAre(
          Lines({"GET" + common, range, "Connection: Close"}),
          Lines({"GET" + common, range, id, "Pragma: version11-enabled=1", "Pragma: xPlayStrm=1",
                 "Pragma: LinkBW=2147483647, AccelBW=2147483647, AccelDuration=18000",
                 "Pragma: stream-switch-entry=ffff:1:0 ", "Pragma: stream-switch-count=1",
                 "Connection: Keep-Alive"}),
          keep_alive, keep_alive));
}

TEST(MmsOverHttp, TakesOrdinaryContentAndRefusesImpossibleFrames) {
  for (const char* type : {"audio/mpeg", "application/octet-stream"}) {
    // The client may have looked for a frame at the start of the content, so the first bytes are
    // what could get lost here.
    ScriptedServer plain(MmsHttpResponse(type) + "ID3 and a song");
    EXPECT_EQ(Fetch("mmsh://" + Host(plain)).bytes, "ID3 and a song");
  }
  const std::string header = Wma().header;
  // Bytes 16 to 23 hold the header object's size. With 2^60 there, CollectHeader has to refuse it
  // and not wait for more.
  const std::string huge = std::string(header).replace(16, 8, LittleEndian(1ULL << 60, 8));
  // The second is a data frame where the header has to come first, the third a header frame that
  // begins with an impossible length of 3.
  for (const std::string& frames :
       {MmsHttpFrame('H', huge), MmsHttpFrame('D', "x"), "$H" + LittleEndian(3, 99)}) {
    ScriptedServer server(MmsHttpResponse() + frames);
    EXPECT_FALSE(Fetch("mmsh://" + Host(server)).opened);
  }
  // These come behind a good header, so the stream opens and fails later. The packet of 3201 bytes
  // is meant to be longer than the song's packet size, which AddPadded refuses.
  for (const std::string& frame :
       {"$D" + LittleEndian(3, 99), MmsHttpFrame('D', std::string(3201, 0))}) {
    ScriptedServer server(MmsHttpResponse() + MmsHttpFrame('H', header) + frame);
    const Download got = Fetch("mmsh://" + Host(server));
    // The header was in the buffer before the bad frame came. It has to be handed out whole before
    // the failure is told as -1.
    EXPECT_EQ(got.bytes, header);
    EXPECT_EQ(got.last_read, -1);
  }
}

TEST(MmsOverHttp, PlaysWhateverTheAddressSays) {
  const AsfSong song = Wma();
  // Like VLC, it has only frames for everybody.
  MmsHttpServer server({song});
  for (const char* scheme : {"http://", "mms://"}) {
    EXPECT_TRUE(Fetch(scheme + Host(server) + "/metal.wma").bytes == song.Padded()) << scheme;
  }
}

TEST(MmsOverHttp, IsTheFallbackOfHttpAndShowsAProxyNoPassword) {
  const std::string header = Wma().header;
  // The ordinary HTTP client names itself "MSDL" and gets a 404, which makes OpenStream go on to
  // the framed client. That one gets a header and then a closed connection.
  ScriptedServer proxy([&](const HttpRequest& request, TcpConnection& client) {
    client.Send(request.Header("User-Agent") == "MSDL"
                    ? HttpAnswer(404, "")
                    : MmsHttpResponse() + MmsHttpFrame('H', header));
    return ScriptedServer::kClose;
  });
  PlayerSettings::GetInstance()->SetProxy({base::UTF8ToWide(Host(proxy)), 2, true});
  // Nobody has to listen at port 9, since the proxy answers by itself.
  EXPECT_EQ(Fetch("http://localhost:pw@127.0.0.1:9/a").bytes, header);
  // The settings are shared by the whole process, so they are put back before the next test.
  PlayerSettings::GetInstance()->SetProxy({});
  // The target is absolute for the proxy, and the login from the address must not be in it.
  EXPECT_EQ(proxy.WaitForRequests(3)[2].target, "http://127.0.0.1:9/a");
}

TEST(WmsRtsp, SetsUpKeepsAliveAndTearsDown) {
  const AsfSong song = WmaOf450Packets();
  WmsRtspServer server({song});
  const base::TimeTicks start = base::TimeTicks::Now();
  const Download got = Fetch("mms://" + Host(server) + "/a");
  EXPECT_GE((base::TimeTicks::Now() - start).InSecondsF(), 2);  // for an ANNOUNCE
  EXPECT_TRUE(got.bytes == song.Padded());
  EXPECT_EQ(got.last_read, 0);
  // The space in front lets the methods below be joined on directly.
  const std::string url = " rtsp://" + Host(server) + "/a", to = url + " RTSP/1.0",
                    session = "Session: 42";
  const std::string agent =
      "User-Agent: WMPlayer/11.0.5721.5145 guid/3300AD50-2C39-46C0-AE0A-E1D79F0FD2D8";
  const std::string supported =
      "Supported: com.microsoft.wm.srvppair, com.microsoft.wm.sswitch, com.microsoft.wm.eosmsg, "
      "com.microsoft.wm.fastcache, com.microsoft.wm.packetpairssrc, "
      "com.microsoft.wm.startupprofile";
  // The answer with "Cseq: 77" takes the number of the server's own request, while the client's
  // count goes on from 4 to 5. The session is sent from the third request on, after the SETUP that
  // brings it.
  EXPECT_THAT(
      server.wire.WaitForRequests(8),
      ElementsAre(
          Lines({"DESCRIBE" + to, "Cseq: 1", agent, supported}),
          Lines({"SETUP" + url + "/sound RTSP/1.0", "Cseq: 2", supported,
                 "Transport: RTP/AVP/TCP;unicast;interleaved=0-1;ssrc=75afe1e1;mode=PLAY"}),
          Lines({"SET_PARAMETER" + to, "Cseq: 3", session, agent}),
          Lines({"PLAY" + to, "Cseq: 4", session, agent, "Range: npt=0.000-", "Speed: 1.000",
                 "Bandwidth: 2147483647",
                 "X-Accelerate-Streaming: AccelDuration = 18000;AccelBandwidth=2147483647"}),
          Lines({"RTSP/1.0 200 OK", "Cseq: 77", session}),
          Lines({"GET_PARAMETER" + to, "Cseq: 5", session}),
          Lines({"GET_PARAMETER" + to, "Cseq: 6", session}),
          Lines({"TEARDOWN" + to, "Cseq: 7", session})));
}

TEST(WmsRtsp, TakesAnAbsoluteControlUrlButNoneThatBreaksTheLine) {
  // The control address replaces the one that was asked for, so the SETUP names neither the
  // server's port nor its path.
  WmsRtspServer absolute({Wma()}, {.hangs_up_at_the_end = true}, "rtsp://127.0.0.1/x");
  EXPECT_TRUE(Fetch("mms://" + Host(absolute)).opened);
  EXPECT_THAT(absolute.wire.WaitForRequests(2)[1], StartsWith("SETUP rtsp://127.0.0.1/x RTSP"));
  // The line break would end up in the middle of the SETUP request, so the client has to give up
  // before it asks.
  WmsRtspServer broken({Wma()}, {}, "a\rb");
  EXPECT_FALSE(Fetch("rtsp://" + Host(broken)).opened);
}

TEST(RealRtsp, SetsUpTwoStreamsAndFlagsTheirPackets) {
  // The audio has two rules, split at a bandwidth of 67,959, and no control line. The client tells
  // 10,485,800, so rule 1 is expected for it, and its SETUP goes to streamid=0 all the same.
  RealSong song;
  song.sdp =
      "m=audio\na=ASMRuleBook:string;\"#($Bandwidth < 67959),a=1;#($Bandwidth >= 67959),a=2;\"\n"
      "m=video\na=control:streamid=1\na=ASMRuleBook:string;\"a=1;\"\n";
  song.packets = {{5, "a"}, {5, "b"}, {5, "c", 1}, {6, "d", 1, false}, {6, "e", 1}};
  std::string packets;
  for (const RealSong::Packet& packet : song.packets) {
    // A packet in the file has a head of 12 bytes and here one byte of payload, hence 13. The
    // flags are 2 except for "b", which repeats the stream and time of "a", and "d", which is
    // marked false. "e" gets 2 although it has the time of "d".
    packets += BigEndian(13, 4) + BigEndian(packet.stream, 2) + BigEndian(packet.time, 4) +
               BigEndian(packet.payload == "b" || packet.payload == "d" ? 0 : 2, 2) +
               packet.payload;
  }
  RealRtspServer server(song);
  // The file's own header stands before the packets and isn't compared here.
  EXPECT_TRUE(Fetch("rtsp://" + Host(server) + "/a").bytes.ends_with(packets));

  const std::string url = " rtsp://" + Host(server), to = url + "/a RTSP/1.0",
                    session = "Session: 42";
  const std::string agent =
      "User-Agent: RealMedia Player Version 10.0.0.0 (linux-2.6-libc6-gcc4.1-i586)";
  const std::string guid = "GUID: 00000000-0000-0000-0000-000000000000";
  const std::string id = "ClientID: Linux_2.6_10.0.0.0_play32_RN01_EN_586";
  const std::string transport = "Transport: x-pn-tng/tcp;mode=play,rtp/avp/tcp;unicast;mode=play";
  EXPECT_THAT(
      server.wire.WaitForRequests(8),
      ElementsAre(
          Lines({"OPTIONS" + url + " RTSP/1.0", "Cseq: 1", agent, guid, id,
                 "Pragma: initiate-session", "RegionData: 0",
                 "ClientChallenge: 9e26d33f2984236010ef6253fb1887f7",
                 "CompanyID: KnKV4M4I/B2FjJ1TToLycw==",
                 "PlayerStarttime: [19/03/2007:21:42:56 00:00]"}),
          Lines({"DESCRIBE" + to, "Cseq: 2", "Accept: application/sdp", agent,
                 "Require: com.real.retain-entity-for-setup", "Bandwidth: 10485800",
                 "Language: en-US", "RegionData: 0", id, guid, "SupportsMaximumASMBandwidth: 1"}),
          Lines({"SETUP" + url + "/a/streamid=0 RTSP/1.0", "Cseq: 3",
                 "RealChallenge2: d52601bf779e648297fbc1a2d20b5f8a01d0a8e3, sd=d0769cd50a",
                 "If-Match: 4711-1", "RDTFeatureLevel: 2", transport}),
          Lines({"SETUP" + url + "/a/streamid=1 RTSP/1.0", "Cseq: 4", session, transport,
                 "If-Match: 4711-1"}),
          Lines({"SET_PARAMETER" + to, "Cseq: 5", session,
                 "Subscribe: stream=0;rule=1,stream=1;rule=0"}),
          Lines({"PLAY" + to, "Cseq: 6", session, "Range: npt=0.000-", "Speed: 1.000"}),
          Lines({"RTSP/1.0 200 OK", "Cseq: 77", session}),
          Lines({"TEARDOWN" + to, "Cseq: 7", session})));
}

TEST(RealRtsp, BuildsAFileThatFfmpegPlays) {
  RealRtspServer server(Real());
  const std::string built = WriteFile("built.rm", Fetch("rtsp://" + Host(server)).bytes);
  // The built file may differ from the original in its bytes, so the decoded sound of both is
  // compared. It must not be empty, or two failed decodings would pass as equal.
  const std::string pcm = ReadFile(MakeMedia("built.raw", "-i " + built + " -f s16le"));
  EXPECT_FALSE(pcm.empty());
  EXPECT_TRUE(pcm == ReadFile(MakeMedia("a.raw", "-i " + PathForMedia("a.rm") + " -f s16le")));
}

TEST(ServerPlaylists, GiveEachEntryWithItsOwnPacketSize) {
  // The packet sizes differ, so a client that went on padding to the first entry's size would give
  // other bytes, or refuse the longer packets.
  const AsfSong first = Wma(), second = Wma("-packet_size 4000");
  MmsHttpServer http({first, second});
  WmsRtspServer rtsp({first, second});
  for (const std::string& url : {"mmsh://" + Host(http), "rtsp://" + Host(rtsp)}) {
    const Download got = Fetch(url);
    EXPECT_TRUE(got.bytes == first.Padded() + second.Padded()) << url;
    // The first entry's size is no longer that of the whole once a second one has begun.
    EXPECT_EQ(got.size, 0);
  }
}

TEST(AsfServers, TellNoSizeOfABroadcastAndNoAbsurdPacketSize) {
  // The lowest bit of the flags marks a broadcast, whose size field must be ignored.
  MmsTcpServer broadcast(Wma().Set(AsfSong::kFlags, 1));
  const Download got = Fetch("mmst://" + Host(broadcast));
  EXPECT_TRUE(got.opened);
  EXPECT_EQ(got.size, 0);
  // Just outside the lower limit of 1 and far above the upper one of 1,024,000.
  for (const uint32_t packet_size : {0, 0x7FFFFFFF}) {
    const AsfSong song = Wma().Set(AsfSong::kPacketSize, packet_size);
    // The server is a temporary and lives until the whole expression is done, so it still runs
    // while Fetch asks it.
    EXPECT_FALSE(Fetch("mmst://" + Host(MmsTcpServer(song))).opened);
    EXPECT_FALSE(Fetch("mmsh://" + Host(MmsHttpServer({song}))).opened);
    EXPECT_FALSE(Fetch("rtsp://" + Host(WmsRtspServer({song}))).opened);
  }
}

TEST(Tunnels, CarryRtspAndMmsOverTcpAndFallBack) {
  const AsfSong song = Wma();
  MmsTcpServer tcp(song);
  WmsRtspServer rtsp({song});
  const std::string urls[] = {"mmst://" + Host(tcp), "mms://" + Host(rtsp)};
  // The proxy lets through one port at a time. For the other server, and with the wrong password,
  // the tunnel is refused, and the download has to succeed without it.
  for (const uint16_t allowed_port : {tcp.port(), rtsp.port()}) {
    Tinyproxy proxy("localhost", "pw", allowed_port);
    for (const std::string login : {"localhost:pw@", "localhost:wrong@"}) {
      PlayerSettings::GetInstance()->SetProxy({base::UTF8ToWide(login + Host(proxy)), 2, true});
      for (const std::string& url : urls) EXPECT_TRUE(Fetch(url).bytes == song.Padded());
    }
    EXPECT_THAT(proxy.WaitForRequests(4),
                Contains("CONNECT 127.0.0.1:" + std::to_string(allowed_port) + " HTTP/1.1"));
    // The downloads would succeed without a tunnel too. The log shows that at least one was really
    // made.
    EXPECT_THAT(proxy.Log(), HasSubstr("Established connection"));
  }
  PlayerSettings::GetInstance()->SetProxy({});
}

// Plays a song from servers that cut off or change what they send. What comes out doesn't matter,
// but every session has to end, and with a bounded number of bytes.
template <class Server>
void Damage(const char* scheme, const auto& song) {
  const ShortLimits limits;
  // An undamaged session first. It shows that the server can be opened at all, and its length
  // tells where damage can fall.
  Server whole(song, {.hangs_up_at_the_end = true});
  ASSERT_TRUE(Fetch(scheme + Host(whole)).opened);
  // Set after the whole session, which shouldn't fail for being slow. In the rounds below a client
  // often waits for bytes that don't come, and 60 such waits have to stay short.
  g_stream_limits.receive_timeout = base::TimeDelta::FromMilliseconds(30);
  // Without a seed of its own it gives the same numbers in each run, so a failing round can be
  // repeated.
  std::minstd_rand random;
  for (int round = 0; round < 60; ++round) {
    const size_t reach = round % 2 ? whole.wire.sent() : 2000;  // the handshake matters most
    Delivery delivery{.hangs_up_at_the_end = true};
    // Every third round is cut, 20 of the 60.
    if (round % 3 == 0) delivery.cut_at = random() % reach;
    // Between 0 and 15 bytes are changed. Rounds 16 and 32 have neither damage nor cut; rounds 0
    // and 48 are just cut.
    for (int i = 0; i < round % 16; ++i)
      delivery.damage[random() % reach] = static_cast<char>(random());
    Server server(song, delivery);
    // A damaged size or count must not make the client produce bytes without end.
    EXPECT_LT(Fetch(scheme + Host(server)).bytes.size(), 20'000'000u);
  }
}

// The servers for MMS over TCP and for Real take a single song, the other two a playlist, here
// with one entry.
TEST(DamagedSessions, OfMmsOverTcpEnd) { Damage<MmsTcpServer>("mmst://", Wma()); }
TEST(DamagedSessions, OfMmsOverHttpEnd) { Damage<MmsHttpServer>("mmsh://", std::vector{Wma()}); }
TEST(DamagedSessions, OfWindowsMediaRtspEnd) {
  Damage<WmsRtspServer>("rtsp://", std::vector{Wma()});
}
TEST(DamagedSessions, OfRealRtspEnd) { Damage<RealRtspServer>("rtsp://", Real()); }

}  // namespace
}  // namespace playcore
