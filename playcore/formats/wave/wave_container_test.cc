/*
 * Checks how WaveContainer opens RIFF data, cuts it into packets, describes its format and seeks.
 * Each test builds a file in memory from chunks, opens it, and compares the outcome with values
 * worked out by hand or with bytes that Data can make again. Reading goes through ReadAll, or
 * through ReadPacket after a seek, and comes only after an ASSERT that the container has opened.
 */
#include "playcore/formats/wave/wave_container.h"

#include <gtest/gtest.h>

#include "playcore/formats/splitter/audio_track.h"
#include "playcore/formats/testing/wave_files.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

using test::BytesOf;
using test::Chunk;
using test::PcmFormat;
using test::Riff;
using test::WaveFormat;

// The order of the members matters: the stream is built from the address of `bytes`, and the
// container from the stream. The constructor's body runs after all of them, so `open` keeps the
// result of Open.
struct Opened {
  explicit Opened(std::string data) : bytes(std::move(data)) { open = container.Open(); }

  const std::string bytes;
  scoped_refptr<MemoryStream> stream = zenmo::Make<MemoryStream>(bytes.data(), bytes.size());
  WaveContainer container{stream.get()};
  bool open = false;
};

// Counts up, so that a byte that is lost or moved shows.
std::string Data(size_t size) {
  std::string data(size, 0);
  // The product alone repeats after 256 bytes; the quotient breaks that. Byte 0 is 0, but byte 256
  // is 1792 + 1, which is 1 as a char.
  for (size_t i = 0; i < size; ++i) data[i] = static_cast<char>(i * 7 + i / 251);
  return data;
}

std::string PcmFile(const WAVEFORMATEX& format, size_t data_size) {
  return Riff(Chunk("fmt ", BytesOf(format)) + Chunk("data", Data(data_size)));
}

PacketList ReadAll(WaveContainer* container) {
  PacketList all;
  // -1 becomes the largest size_t, so the first pass always runs. The end shows as a successful
  // ReadNext that adds no packet.
  for (size_t before = -1; before != all.size();) {
    before = all.size();
    EXPECT_TRUE(container->ReadNext(all));
  }
  return all;
}

TEST(WaveContainer, CutsPacketsOfTheirTrueTimes) {
  const WORD kGsmBlock = 65;
  std::string gsm = BytesOf(WaveFormat(49, 1, 8000, 0, kGsmBlock));
  // Offset 16 is cbSize: the two bytes appended next are the extension, which holds the samples in
  // a block.
  gsm.replace(16, 2, BytesOf(WORD{2}));
  gsm += BytesOf(WORD{320});
  const struct {
    const char* what;
    std::string format;
    // Uncompressed sound comes in packets of 50 ms, rounded down to whole frames: 22,050 / 20
    // gives 1102. For the last three formats a packet is one block. Stereo MS ADPCM has 14 header
    // bytes and two samples in the header, so 2048 bytes give 2034 + 2 samples.
    int packet_bytes;
    int samples;
    int rate;
  } cases[] = {
      {"CD", BytesOf(PcmFormat(2, 44100, 16)), 8820, 2205, 44100},
      {"8 bits mono", BytesOf(PcmFormat(1, 22050, 8)), 1102, 1102, 22050},
      {"24 bits", BytesOf(PcmFormat(2, 44100, 24)), 13230, 2205, 44100},
      {"float", BytesOf(WaveFormat(3, 2, 48000, 32, 8)), 19200, 2400, 48000},
      {"A-law", BytesOf(WaveFormat(6, 1, 8000, 8, 1)), 400, 400, 8000},
      {"MS ADPCM", BytesOf(WaveFormat(2, 2, 44100, 4, 2048)), 2048, 2036, 44100},
      {"IMA ADPCM", BytesOf(WaveFormat(17, 2, 44100, 4, 2048)), 2048, 2041, 44100},
      {"GSM", gsm, kGsmBlock, 320, 8000},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Opened file(Riff(Chunk("fmt ", c.format) + Chunk("data", Data(c.packet_bytes * 3))));
    ASSERT_TRUE(file.open);
    const PacketList packets = ReadAll(&file.container);
    ASSERT_EQ(packets.size(), 3u);
    EXPECT_EQ(packets.back()->data.length(), c.packet_bytes);
    // Times come from the count of all samples before, since adding rounded lengths would drift:
    // for IMA ADPCM this is 925,623, while twice 462,811 is one less.
    EXPECT_EQ(packets.back()->start, 2 * c.samples * 10'000'000LL / c.rate);
    EXPECT_EQ(packets.back()->stop, 3 * c.samples * 10'000'000LL / c.rate);
  }
}

TEST(WaveContainer, DeliversAllOfTheData) {
  const WAVEFORMATEX cd = PcmFormat(2, 44100, 16);
  const std::string format = Chunk("fmt ", BytesOf(cd));
  const std::string data = Data(693'252);  // 3.93 s
  const struct {
    const char* what;
    std::string file;
    // Bytes at the end that can't be delivered. The cut-off file has 46 bytes of headers and
    // 693,249 of data, which is 173,312 frames of 4 bytes and one byte over; 693,248 come out, 4
    // fewer than the full data.
    int missing;
  } cases[] = {
      {"plain", Riff(format + Chunk("data", data)), 0},
      {"an odd chunk and its pad byte",
       Riff(format + Chunk("LIST", "odd") + std::string(1, 0) + Chunk("data", data)), 0},
      {"an odd chunk without a pad byte", Riff(format + Chunk("LIST", "odd") + Chunk("data", data)),
       0},
      {"size 0", Riff(format + "data" + std::string(4, 0) + data), 0},
      {"the largest size", Riff(format + "data" + std::string(4, '\xFF') + data), 0},
      {"cut off inside a frame", Riff(format + Chunk("data", data)).substr(0, 44 + 2 + 693'249), 4},
      {"a chunk behind the data", Riff(format + Chunk("data", data) + Chunk("LIST", data)), 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Opened file(c.file);
    ASSERT_TRUE(file.open);
    // The duration counts whole seconds, so 3.93 s gives 3 s, even where the size in the header is
    // useless.
    EXPECT_EQ(file.container.duration, 30'000'000);
    std::string delivered;
    for (const auto& packet : ReadAll(&file.container)) {
      delivered.append(reinterpret_cast<const char*>(packet->data.data()), packet->data.length());
    }
    EXPECT_TRUE(delivered == data.substr(0, data.size() - c.missing)) << delivered.size();
  }
}

// A stream whose bytes come in pieces of any size.
class Trickle : public MemoryStream {
 public:
  using MemoryStream::MemoryStream;
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    // 1001 bytes are 250 frames of 4 bytes and one byte more, so a read cut to this length ends
    // inside a frame.
    return MemoryStream::Read(buffer, std::min<uint32_t>(length, 1001), read);
  }
};

TEST(WaveContainer, CutsNoFrameWhenAReadFallsShort) {
  const std::string file = PcmFile(PcmFormat(2, 44100, 16), 20'000);
  // The temporary reference ends with this statement, so the container needs one of its own for
  // the reads below.
  WaveContainer container(zenmo::Make<Trickle>(file.data(), file.size()).get());
  ASSERT_TRUE(container.Open());
  std::string delivered;
  for (const auto& packet : ReadAll(&container)) {
    delivered.append(reinterpret_cast<const char*>(packet->data.data()), packet->data.length());
  }
  EXPECT_TRUE(delivered == Data(20'000)) << delivered.size();
}

TEST(WaveContainer, NamesTheSubFormatOfAnExtensibleOne) {
  WAVEFORMATEXTENSIBLE format = {PcmFormat(6, 48000, 24), 24, 0x3F, KSDATAFORMAT_SUBTYPE_PCM};
  format.Format.wFormatTag = WAVE_FORMAT_EXTENSIBLE;
  // The 22 bytes by which the extensible structure exceeds WAVEFORMATEX.
  format.Format.cbSize = 22;
  Opened file(Riff(Chunk("fmt ", BytesOf(format)) + Chunk("data", Data(1000))));
  ASSERT_TRUE(file.open);
  std::vector<scoped_refptr<Track>> tracks;
  ASSERT_TRUE(file.container.GetTracks(tracks));
  const MediaType& type = tracks.at(0)->media_types.at(0);
  EXPECT_EQ(type.subtype, MEDIASUBTYPE_PCM);
  EXPECT_EQ(type.format.size(), sizeof(format));
  EXPECT_EQ(type.Format<WAVEFORMATEXTENSIBLE>()->dwChannelMask, 0x3Fu);

  // The outer tag stays extensible, so the refusal has to come from the subformat.
  format.SubFormat = SubtypeOfTag(0x55);
  EXPECT_FALSE(Opened(Riff(Chunk("fmt ", BytesOf(format)) + Chunk("data", Data(1000)))).open);
}

TEST(WaveContainer, RefusesWhatItCantRead) {
  const WAVEFORMATEX cd = PcmFormat(2, 44100, 16);
  const std::string data = Chunk("data", Data(8820));
  // Each change works on a fresh copy of a valid format, so no case carries over into the next.
  auto with = [&](auto change) {
    WAVEFORMATEX format = cd;
    change(format);
    return Riff(Chunk("fmt ", BytesOf(format)) + data);
  };
  const struct {
    const char* what;
    std::string file;
  } cases[] = {
      {"nothing", ""},
      {"no format", Riff(data)},
      {"no data", Riff(Chunk("fmt ", BytesOf(cd)))},
      {"a format that is too short", Riff(Chunk("fmt ", BytesOf(cd).substr(0, 14)) + data)},
      {"a format of 4 GB", Riff("fmt \xFE\xFF\xFF\xFF" + BytesOf(cd) + data)},
      {"no channels", with([](auto& format) { format.nChannels = 0; })},
      {"no rate", with([](auto& format) { format.nSamplesPerSec = 0; })},
      {"no block", with([](auto& format) { format.nBlockAlign = 0; })},
      {"no bits", with([](auto& format) { format.wBitsPerSample = 0; })},
      {"a rate beyond all sound", with([](auto& format) { format.nSamplesPerSec = 0xFFFFFFFF; })},
      {"MP3", with([](auto& format) { format.wFormatTag = 0x55; })},
      {"ADPCM blocks too small for their header",
       with([](auto& format) { format.wFormatTag = 2; })},
      {"an extension that isn't there",
       with([](auto& format) { format.wFormatTag = 3, format.cbSize = 100; })},
  };
  for (const auto& c : cases) EXPECT_FALSE(Opened(c.file).open) << c.what;
}

TEST(WaveContainer, SeeksToTheWholeSecondBefore) {
  // 30,000 bytes at 8000 a second last 3.75 s, so a seek to 3 s still finds sound.
  Opened file(PcmFile(PcmFormat(1, 8000, 8), 30'000));
  ASSERT_TRUE(file.open);
  const struct {
    int64_t target;
    int64_t start;  // of the next packet, -1 for none
  } cases[] = {
      {0, 0}, {-20'000'000, 0}, {19'999'999, 10'000'000}, {30'000'000, 30'000'000}, {INT64_MAX, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.target);
    int64_t actual = 0;
    ASSERT_TRUE(file.container.Seek(c.target, &actual));
    // The answer repeats the target unclamped and unrounded; only the next packet's start shows
    // where reading goes on. For 1.9999999 s that is 1 s.
    EXPECT_EQ(actual, c.target);
    PacketList packets;
    ASSERT_TRUE(file.container.ReadPacket(packets));
    EXPECT_EQ(packets.empty() ? -1 : packets.front()->start, c.start);
  }
}

}  // namespace
}  // namespace playcore
