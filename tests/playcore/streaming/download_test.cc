// Addresses through the decoder object and TimeStreamOpen.
#include <gtest/gtest.h>

#include <thread>

#include "playcore/include/time_stream_open.h"
#include "tests/playcore/sound_files.h"
#include "tests/playcore/streaming/streaming_host.h"
#include "tests/support/servers/ftp_server.h"
#include "tests/support/servers/nginx.h"

namespace {

using namespace test;

// Reads songs from HTTP and FTP servers through the decoder object and holds the sound against
// that of the same file on disk. PcmOf takes a song in one go and gives nothing when it can't be
// opened, while MakeDecoder and Read go step by step, for servers that let out only a part of the
// song until the test allows more. Other tests look at the pace of a download, at Ogg songs that
// follow each other, at downloads that break off, and at the time a server takes to answer.
std::string PcmOf(const std::string& path) { return Decode(path).value_or(Sound()).pcm; }

scoped_refptr<IDecoderEx> MakeDecoder() {
  scoped_refptr<IDecoderEx> decoder;
  PlayCore().Get<decltype(CreateDecoderEx)>("CreateDecoderEx")(decoder.Receive());
  return decoder;
}

// The next bytes, fewer at the end.
std::string Read(IDecoderEx* decoder, size_t size) {
  std::string pcm(size, 0);
  // A failure gives a negative count, which becomes an empty string here, just like the end. A
  // test that must tell the two apart calls the decoder's own Read.
  pcm.resize(std::max(decoder->Read(pcm.data(), static_cast<int32_t>(size)), 0));
  return pcm;
}

std::string BehindTagOf400Kb(const std::string& song) {
  constexpr int kSize = 400'000;
  // The size of an ID3v2 tag leaves out its own header of 10 bytes and has 7 bits in each byte:
  // 400000 = 24 * 16384 + 53 * 128 + 0, which gives 24, 53 and 0.
  const std::string tag = {'I', 'D', '3', 3, 0, 0, 0, kSize >> 14, kSize >> 7 & 127, kSize & 127};
  // In version 3 the size of a frame is a plain big-endian number, again without the 10 bytes of
  // its header: 399990 is 6, 26 and 118. Frame header and filling together make up the 400000
  // bytes of the tag.
  const std::string cover = {
      'A', 'P', 'I', 'C', 0, (kSize - 10) >> 16, (kSize - 10) >> 8 & 255, (kSize - 10) & 127, 0, 0};
  return tag + cover + std::string(kSize - 10, 'x') + song;
}

class Download : public testing::TestWithParam<const char*> {};

TEST_P(Download, GivesTheSameSoundAsTheDisk) {
  const std::string name = std::string("song.") + GetParam();
  std::string song = ReadFile(MakeSteadySong(name, 3));
  // The decoder has to get past the tag before it finds the first MP3 frame, from the disk as well
  // as from the servers.
  if (name == "song.mp3") song = BehindTagOf400Kb(song);
  const std::string expected = PcmOf(WriteFile(name, song));
  // Two failed decodings would both be empty and compare as equal. Three seconds of 16-bit stereo
  // at 44.1 kHz are 529200 bytes.
  ASSERT_GT(expected.size(), 500'000u);

  Nginx nginx;
  nginx.Put(name, song);
  // Compared inside EXPECT_TRUE, so that a failure doesn't print half a megabyte of PCM twice.
  EXPECT_TRUE(PcmOf(nginx.Url("/" + name)) == expected);
  FtpServer ftp;
  ftp.Put(name, song);
  EXPECT_TRUE(PcmOf(ftp.Url("/" + name)) == expected);
  // Without a Content-Length only the closing of the connection tells where the song ends.
  ScriptedServer without_length("HTTP/1.0 200 OK\r\n\r\n" + song);
  EXPECT_TRUE(PcmOf(without_length.Url()) == expected);
}
INSTANTIATE_TEST_SUITE_P(Formats, Download,
                         testing::Values("mp3", "wav", "flac", "ogg", "wma", "m4a", "caf"),
                         [](const auto& info) { return info.param; });

struct Format {
  const char* extension;
  const char* options = "";
};
void PrintTo(const Format& format, std::ostream* out) { *out << format.extension; }

class HalfASong : public testing::TestWithParam<Format> {};

// A look at the end would wait until the download gives up, and then fail.
TEST_P(HalfASong, OpensAndSeeksWithoutItsEnd) {
  const std::string path =
      MakeSteadySong(std::string("half.") + GetParam().extension, 12, GetParam().options);
  const std::string expected = PcmOf(path);
  // Bytes of PCM in a second of 16-bit stereo.
  constexpr size_t kSecond = 44100 * 4;
  GatedServer server(ReadFile(path));
  // About 6 of the 12 seconds, which must do for the open, the first three seconds and the seek to
  // 2 s.
  server.Allow(0.5);
  const auto decoder = MakeDecoder();
  ASSERT_TRUE(decoder->Open(base::UTF8ToWide(server.Url()).c_str()));
  EXPECT_TRUE(Read(decoder.get(), 3 * kSecond) == expected.substr(0, 3 * kSecond));

  // Lossy decoders needn't give the same samples after a seek.
  ASSERT_TRUE(decoder->Seek(20'000'000));
  EXPECT_EQ(Read(decoder.get(), kSecond).size(), kSecond);
  // 7 s lies behind the half that has arrived. The seek has to succeed before more is let out; the
  // reads after it then get their data in two steps.
  ASSERT_TRUE(decoder->Seek(70'000'000));
  server.Allow(0.9);
  std::string rest = Read(decoder.get(), kSecond);
  server.Allow(1);
  // Asks for more than the 4 s that are left, and so reads to the end.
  rest += Read(decoder.get(), 12 * kSecond);
  EXPECT_NEAR(rest.size(), Decode(path, 70'000'000)->pcm.size(), kSecond / 10);
}
INSTANTIATE_TEST_SUITE_P(
    Formats, HalfASong,
    testing::Values(Format{"ogg"}, Format{"opus"}, Format{"wv"}, Format{"tta"}, Format{"aac"},
                    Format{"aiff"}, Format{"flac"}, Format{"wma"}, Format{"mp3"}, Format{"wav"},
                    Format{"mka"}, Format{"ac3"}, Format{"m4a", "-movflags faststart"},
                    Format{"mp4", "-frag_duration 500000 -movflags empty_moov"}),
    [](const auto& info) { return info.param.extension; });

TEST(Downloads, TakeTwentyMillisecondsForEachChunk) {
  Nginx nginx;
  // 24 s of WAV are over 4.2 MB, so the cut leaves exactly 4096000 bytes. The lower bound below
  // fits chunks of 8192 bytes: 500 of them at 20 ms take 10 s.
  nginx.Put("a.wav", ReadFile(MakeSteadySong("a.wav", 24)).substr(0, 4'096'000));
  const Stopwatch watch;
  EXPECT_GT(PcmOf(nginx.Url("/a.wav")).size(), 4'095'000u);
  RecordProperty("milliseconds", static_cast<int>(watch.seconds() * 1000));
  EXPECT_GT(watch.seconds(), 9.9);
  EXPECT_LT(watch.seconds(), 60);
}

TEST(Downloads, GoOnFromOneOggSongToTheNext) {
  // The offset gives the second song another serial number than the first, as songs chained in one
  // Ogg stream need.
  const std::string songs = ReadFile(MakeSteadySong("first.ogg", 3)) +
                            ReadFile(MakeSteadySong("second.ogg", 2, "-serial_offset 7"));
  ScriptedServer station("ICY 200 OK\r\n\r\n" + songs);
  EXPECT_NEAR(PcmOf(station.Url()).size() / (44100.0 * 4), 5, 0.1);
}

TEST(Downloads, ThatBreakOffEndWithAFailure) {
  for (const char* name : {"cut.wav", "cut.mp3", "cut.flac", "cut.ogg", "cut.mka", "cut.wma"}) {
    SCOPED_TRACE(name);
    GatedServer server(ReadFile(MakeSteadySong(name, 4)));
    server.Allow(0.6);
    server.Break();
    const auto decoder = MakeDecoder();
    ASSERT_TRUE(decoder->Open(base::UTF8ToWide(server.Url()).c_str()));
    // A tenth of a second, so the 15 full blocks asked for below are 1.5 s of the roughly 2.4 s
    // that arrive.
    char block[4410 * 4];
    int blocks = 0, count;
    while ((count = decoder->Read(block, sizeof(block))) == sizeof(block)) ++blocks;
    // An orderly end would give 0 or a shorter block; -1 is what tells the break from it.
    EXPECT_EQ(count, -1);
    EXPECT_GE(blocks, 15);
  }
}

TEST(TimeStreamOpen, TellsHowLongTheServerTakes) {
  auto* time_stream_open = PlayCore().Get<decltype(TimeStreamOpen)>(4);
  ScriptedServer slow([](const HttpRequest&, TcpConnection& client) {
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    client.Send("HTTP/1.0 200 OK\r\n\r\nID3");  // its first bytes tell whose stream it is
    // Holds the connection open until the client hangs up, so the time told is that of the answer
    // and not of a close.
    client.ReadToEnd();
    return ScriptedServer::kClose;
  });
  const int milliseconds = time_stream_open(base::UTF8ToWide(slow.Url()).c_str());
  RecordProperty("milliseconds", milliseconds);
  EXPECT_GE(milliseconds, 300);
  EXPECT_LT(milliseconds, 3000);
  // A refused connection and a name that is no address both give -1.
  const ReservedPort closed;
  EXPECT_EQ(time_stream_open((L"http://127.0.0.1:" + std::to_wstring(closed.number())).c_str()),
            -1);
  EXPECT_EQ(time_stream_open(L"song.mp3"), -1);
}

}  // namespace
