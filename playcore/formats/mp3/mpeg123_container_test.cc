/*
 * Builds MPEG streams in memory from four-byte headers and checks how the container opens,
 * indexes, reads and seeks them. Opened sets strictStart, calls Open and keeps the bytes, the
 * stream and the container together for the checks that follow. ArrivingStream plays a download:
 * the test raises `available` by hand and then calls OnBufferingProgress. The expected offsets and
 * durations are sums of frame lengths and sample counts, so a changed header constant shifts them
 * in many tests.
 */
#include "playcore/formats/mp3/mpeg123_container.h"

#include <gtest/gtest.h>

#include "playcore/formats/splitter/audio_track.h"
#include "playcore/formats/testing/counting_stream.h"
#include "playcore/formats/testing/mpeg_frames.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

using test::SilentFrames;

// 0xFB says MPEG-1, Layer III, no CRC; the 9 in 0x90 picks 128 kbit/s, and 144 * 128000 / 44100
// rounds down to 417. None of these headers holds a zero byte, so they also work as C strings.
constexpr char kLayer3[] = "\xFF\xFB\x90\x04";       // MPEG-1, 128 kbit/s, 44.1 kHz: 417 bytes
constexpr char kLayer3Mpeg2[] = "\xFF\xF3\x80\x04";  // 64 kbit/s, 22.05 kHz: 208 bytes
constexpr char kLayer2[] = "\xFF\xFD\xC0\x04";       // 256 kbit/s, 44.1 kHz
constexpr char kLayer1[] = "\xFF\xFF\xC0\x04";       // 384 kbit/s, 44.1 kHz: 416 bytes

struct Opened {
  explicit Opened(std::string data, bool strict = true) : bytes(std::move(data)) {
    container.strictStart = strict;
    open = container.Open();
  }
  AudioTrack& Track() {
    std::vector<scoped_refptr<playcore::Track>> tracks;
    container.GetTracks(tracks);
    return static_cast<AudioTrack&>(*tracks.at(0));
  }
  // Takes one packet for each read and clears the list, or front() would give the first packet
  // again. The end shows either as a failed read or as an empty list.
  std::vector<std::string> ReadAll() {
    std::vector<std::string> all;
    PacketList packets;
    while (container.ReadNext(packets) && !packets.empty()) {
      const ByteBuffer& data = packets.front()->data;
      all.emplace_back(reinterpret_cast<const char*>(data.data()), data.length());
      packets.clear();
    }
    return all;
  }

  // The order of the members matters: the stream is made from `bytes` and the container from the
  // stream, and they are destroyed the other way round.
  const std::string bytes;
  scoped_refptr<MemoryStream> stream = zenmo::Make<MemoryStream>(bytes.data(), bytes.size());
  MPEG123Container container{stream.get()};
  bool open = false;
};

// The tag takes 10 + size bytes, so Id3v2(30) is 40 long. A size has to stay below 128, because
// each size byte carries only seven bits.
std::string Id3v2(char size, char first_size_byte = 0) {
  return std::string("ID3\x03\0\0", 6) + first_size_byte + std::string(2, 0) + size +
         std::string(size, 'x');
}

TEST(MPEG123Container, SkipsWhatStandsBeforeTheAudio) {
  const std::string frames = SilentFrames(kLayer3, 8);
  const struct {
    const char* what;
    std::string junk;
    bool opens;
  } cases[] = {
      {"nothing", "", true},
      {"all kinds, one behind the other",
       Id3v2(30) + std::string("QMCI\7", 5) + "1234567" + std::string(9, 0) +
           "<RESULT>0</RESULT>\r\n" + Id3v2(5),
       true},
      {"a tag whose size isn't one", Id3v2(30, '\x80'), false},
      {"a tag that is longer than the stream", std::string("ID3\x03\0\0\0\x7F\0\0", 10), false},
      {"half a line", "<RESULT>0</RESULT>", false},
      {"text", "some text", false},
  };
  // A strict container opens only where FindEndOfJunk recognizes the whole junk. A loose one
  // searches on and has to reach the same first frame in each case. The junk of all kinds is 40 +
  // 12 + 9 + 20 + 15 = 96 bytes long, which is then the data offset.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Opened strict(c.junk + frames);
    EXPECT_EQ(strict.open, c.opens);
    Opened loose(c.junk + frames, false);
    ASSERT_TRUE(loose.open);
    EXPECT_EQ(loose.container.GetDataOffset(), static_cast<int>(c.junk.size()));
    EXPECT_EQ(loose.container.GetDataSize(), static_cast<int>(frames.size()));
    EXPECT_EQ(loose.ReadAll().size(), 8u);
  }
}

TEST(MPEG123Container, WantsSixFramesOfOneVersionInARow) {
  const std::string mpeg1 = SilentFrames(kLayer3, 3);
  const std::string mpeg2 = SilentFrames(kLayer3Mpeg2, 1);
  EXPECT_FALSE(Opened(SilentFrames(kLayer3, 5)).open);
  EXPECT_FALSE(Opened(mpeg1 + "junk" + mpeg1).open);
  EXPECT_FALSE(Opened("").open);

  // The first frame of another version isn't kept.
  EXPECT_FALSE(Opened(mpeg1 + SilentFrames(kLayer3Mpeg2, 6)).open);
  // A seventh MPEG-2 frame makes up for the dropped one. The audio then begins at 3 * 417 + 208 =
  // 1459, and six frames of 576 samples last about 0.157 s.
  Opened mixed(mpeg1 + SilentFrames(kLayer3Mpeg2, 7));
  ASSERT_TRUE(mixed.open);
  EXPECT_EQ(mixed.container.GetDataOffset(), static_cast<int>(mpeg1.size() + mpeg2.size()));
  EXPECT_EQ(mixed.container.duration, 6 * 576 * 10'000'000LL / 22050);
}

TEST(MPEG123Container, TellsTheFormatOfEachLayer) {
  const struct {
    const char* header;
    const char* codec;
    int tag;
    // A bit and not a number: 1 << (layer - 1). 0 marks Layer III, for which no MPEG1WAVEFORMAT is
    // expected.
    int head_layer;
    int frame_bytes;
    int samples;
  } cases[] = {
      {kLayer3, "A_MPEG/L3", 0x55, 0, 417, 1152},
      {kLayer2, "A_MPEG/L2", 0x50, 2, 835, 1152},
      {kLayer1, "A_MPEG/L1", 0x50, 1, 416, 384},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.codec);
    Opened file(SilentFrames(c.header, 50));
    ASSERT_TRUE(file.open);
    const AudioTrack& track = file.Track();
    EXPECT_EQ(track.codec_id, c.codec);
    EXPECT_EQ(track.block_align, c.frame_bytes);
    EXPECT_EQ(file.container.duration, 50 * c.samples * 10'000'000LL / 44100);
    const MediaType& type = track.media_types.at(0);
    EXPECT_EQ(type.subtype, SubtypeOfTag(c.tag));
    const auto* mpeg = type.Format<MPEG1WAVEFORMAT>();
    ASSERT_EQ(mpeg != nullptr, c.head_layer != 0);
    if (!mpeg) continue;
    EXPECT_EQ(mpeg->wfx.cbSize, 22);
    EXPECT_EQ(mpeg->fwHeadLayer, c.head_layer);
    EXPECT_EQ(mpeg->fwHeadFlags, 0x1C);  // original, no CRC, MPEG-1
  }
}

TEST(MPEG123Container, DropsTheFrameOfInformation) {
  const struct {
    const char* tag;
    size_t offset;
  } cases[] = {{"Xing", 36}, {"Info", 36}, {"VBRI", 36}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.tag);
    // Overwrites four bytes inside the first frame, so its length stays 417 and the second frame
    // still begins where the first one ends.
    Opened file(SilentFrames(kLayer3, 8).replace(c.offset, 4, c.tag));
    ASSERT_TRUE(file.open);
    EXPECT_EQ(file.container.GetDataOffset(), 417);
    EXPECT_EQ(file.ReadAll().size(), 7u);
  }
  // In a mono file the tag stands elsewhere.
  Opened mono(SilentFrames("\xFF\xFB\x90\xC4", 8).replace(36, 4, "Info"));
  // With one channel InfoTagOffset answers 21, so "Info" at 36 is plain data and the first frame
  // stays.
  EXPECT_EQ(mono.container.GetDataOffset(), 0);
}

TEST(MPEG123Container, HandsJunkOnWithTheFrameBehindIt) {
  const std::string frame = SilentFrames(kLayer3, 1);
  const std::string frames = SilentFrames(kLayer3, 6);
  // The stray 0xFF tempts the search: read as a header, FF FF FB 90 has the bit rate index 15,
  // which IsValid refuses. The true header stands one byte later, so the seventh packet has 4 +
  // 417 bytes.
  Opened file(frames + "jun\xFF" + frame + frame.substr(0, 300));
  ASSERT_TRUE(file.open);
  const auto packets = file.ReadAll();
  ASSERT_EQ(packets.size(), 7u);  // the last frame is cut off
  EXPECT_EQ(packets[5], frame);
  EXPECT_EQ(packets[6], "jun\xFF" + frame);

  // An APE tag ends the audio, even with a whole frame behind it.
  Opened tagged(frames + "APETAGEX" + frame);
  ASSERT_TRUE(tagged.open);
  EXPECT_EQ(tagged.ReadAll().size(), 6u);
}

TEST(MPEG123Container, SeeksThroughItsIndex) {
  Opened file(SilentFrames(kLayer3, 100));
  ASSERT_TRUE(file.open);
  const struct {
    int64_t target;
    int64_t position;
  } cases[] = {
      {0, 0},
      {-5, 0},
      {10'000'000, 38 * 417},  // frame 39 is the first that begins later
      {1'000'000'000, 100 * 417},
      {INT64_MAX, 100 * 417},
  };
  // A frame lasts 26.12 ms, so frame 38, counted from 0, begins at 0.993 s and frame 39 at 1.019
  // s. A seek to 1 s lands on frame 38, yet the packet is stamped with 1 s. Targets past the 2.6 s
  // of audio land behind the last frame, where no packet comes.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.target);
    int64_t actual = 0, position = 0;
    ASSERT_TRUE(file.container.Seek(c.target, &actual));
    EXPECT_EQ(actual, c.target);
    file.stream->GetPosition(&position);
    EXPECT_EQ(position, c.position);
    PacketList packets;
    if (file.container.ReadPacket(packets) && !packets.empty()) {
      EXPECT_EQ(packets.front()->start, c.target);
    }
  }
}

TEST(MPEG123Container, IndexesAFileInAFewLargeReads) {
  const std::string song = SilentFrames(kLayer3, 1000);
  const auto stream = zenmo::Make<test::CountingStream>(song.data(), song.size());
  ASSERT_TRUE(MPEG123Container(stream.get()).Open());
  // With a read for each header there would be at least 1000. Fewer than 20 reads for 417,000
  // bytes means blocks of more than 20,000 bytes on average.
  EXPECT_LT(stream->reads, 20);
  int64_t position = -1;
  stream->GetPosition(&position);
  EXPECT_EQ(position, 0);
}

TEST(MPEG123Container, ReadsLittleOfOtherFiles) {
  Opened file("fLaC" + std::string(100'000, 'x'));
  EXPECT_FALSE(file.open);
  int64_t position = 0;
  file.stream->GetPosition(&position);
  // Leaves room for the one block of 4096 bytes in which EndOfZeros looks for padding.
  EXPECT_LT(position, 5000);
}

// A stream of which only the first part has arrived.
class ArrivingStream : public zenmo::ImplementsOn<MemoryStream, ISourceStreamBuffering> {
 public:
  using ImplementsOn::ImplementsOn;

  HRESULT GetBufferedAhead(int64_t position, int64_t* bytes) override {
    *bytes = available - position;
    return S_OK;
  }
  // All or nothing: a read that reaches beyond `available` fails and leaves the position where it
  // was.
  HRESULT ReadBuffered(void* buffer, uint32_t length, uint32_t* read) override {
    int64_t position = 0;
    GetPosition(&position);
    return position + length > available ? E_FAIL : Read(buffer, length, read);
  }
  // Keeps the last value, so that a test can see whether requests are allowed again after the
  // indexing.
  HRESULT SetFlag(BOOL request_on_seek) override {
    may_request = request_on_seek;
    return S_OK;
  }
  HRESULT SetListener(IAsyncCallback*) override { return E_NOTIMPL; }
  HRESULT GetBufferedTotal(int64_t*) override { return E_NOTIMPL; }
  HRESULT Reserved7() override { return E_NOTIMPL; }
  HRESULT Reserved8() override { return E_NOTIMPL; }

  int64_t available = 0;
  bool may_request = true;
};

TEST(MPEG123Container, IndexesAStreamWhileItArrives) {
  // Twice the rate in the second half, and a tag at the end.
  const std::string bytes = SilentFrames(kLayer3, 1000) + SilentFrames("\xFF\xFB\xD0\x04", 1000) +
                            "TAG" + std::string(125, ' ');
  auto stream = zenmo::Make<ArrivingStream>(bytes.data(), bytes.size());
  MPEG123Container container(stream.get());
  ASSERT_TRUE(container.Open());
  EXPECT_FALSE(container.durationKnown);
  const int64_t estimate = container.duration;
  // At the 16,000 bytes a second of the first frames, 1,252,128 bytes would last 78.3 s. The exact
  // duration is 52.2 s, because the second half has twice the rate.
  EXPECT_NEAR(estimate, bytes.size() * 10'000'000.0 / 16000, 10'000'000);

  stream->available = 400 * 417;  // not yet worth the trouble
  container.OnBufferingProgress();
  EXPECT_EQ(container.GetDataSize(), 6 * 417);

  stream->available = bytes.size();
  int steps = 0;
  // Open has taken six frames, and the other 1994 need 399 steps of five. The bound of 1000 ends
  // the loop if the duration never becomes known.
  for (; !container.durationKnown && steps < 1000; ++steps) container.OnBufferingProgress();
  EXPECT_GT(steps, 390);  // five frames at a time
  EXPECT_EQ(container.duration, 2000 * 1152 * 10'000'000LL / 44100);
  EXPECT_TRUE(stream->may_request);
  int64_t position = 0;
  stream->GetPosition(&position);
  // Indexing shares the stream with playback, so it has to put the position back.
  EXPECT_EQ(position, 0);
}

TEST(MPEG123Container, SearchesOnlyTheBeginningOfWhatArrives) {
  std::string bytes;  // no frames in a row
  // Each header is followed by x where the next frame should begin, so none of them starts a row.
  // The second one stands at 2,000,004, and the search has to give up before it.
  for (int i = 0; i < 10; ++i) bytes += std::string(1'000'000, 'x') + kLayer3;
  const auto stream = zenmo::Make<ArrivingStream>(bytes.data(), bytes.size());
  MPEG123Container container(stream.get());
  container.strictStart = false;
  EXPECT_FALSE(container.Open());
  int64_t position = 0;
  stream->GetPosition(&position);
  EXPECT_LT(position, 2'000'000);
}

}  // namespace
}  // namespace playcore
