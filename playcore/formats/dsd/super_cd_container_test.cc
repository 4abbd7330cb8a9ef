/*
 * Checks a container from the bytes of a file to its packets, with DSF, plain DSDIFF and
 * DST-compressed DSDIFF files made in memory. Playing opens such a file and reads it to the end,
 * and expects each packet to start where the one before it stopped. One-bit output is compared
 * byte for byte with the sound that went in, PCM by its length, its steps and the output of a
 * second file. Other tests cover seeking, the offered media types and files that Open() refuses.
 */
#include "playcore/formats/dsd/super_cd_container.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/dst_encoder.h"
#include "playcore/include/dsd_media_type.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

using Bytes = std::vector<uint8_t>;

// What a container makes of the bytes of a file.
struct Playing {
  // Members are initialised in the order of their declaration, so file has to stay above
  // container, whose stream is given its data. The parameter of the same name has been moved from
  // by then, hence this->file.
  explicit Playing(std::string file, bool dsd_output = false)
      : file(std::move(file)),
        container(zenmo::Make<MemoryStream>(this->file.data(), this->file.size()).get()) {
    container.set_dsd_output(dsd_output);
    open = container.Open();
  }

  // All that is left, and how long each packet is.
  template <class Sample>
  std::vector<Sample> ReadAll(std::vector<int>* frames = nullptr, int64_t time = 0) {
    std::vector<Sample> all;
    for (PacketList packets; container.ReadPacket(packets); packets.clear()) {
      EXPECT_EQ(packets.size(), 1);
      const MediaPacket& packet = *packets.front();
      EXPECT_EQ(packet.stream_number, 1);
      // A gap or an overlap fails here. After a seek the caller passes the time that was reached.
      EXPECT_EQ(packet.start, time);
      time = packet.stop;
      const auto* data = reinterpret_cast<const Sample*>(packet.data.data());
      const int count = packet.data.length() / sizeof(Sample);
      all.insert(all.end(), data, data + count);
      // Assumes two channels: for floats this is the PCM frames in a packet, for bytes the bytes
      // of each channel.
      if (frames) frames->push_back(count / 2);
    }
    return all;
  }

  const std::string file;
  SuperCDContainer container;
  bool open;
};

// A tone that begins and ends at full swing, with a level of its own beneath.
DsdSound Music(int frames) {
  // One frame is 2822400 / 75 = 37,632 one-bit samples per channel: 4704 bytes, or 9408 for both
  // channels.
  return Modulate(
      [](int channel, double time) { return 0.2 + 0.3 * std::cos(2 * M_PI * 1000 * time); },
      2822400 / 75 * frames);
}

std::string PlainFile(const DsdSound& sound) {
  return MakeDsdiff({DsdiffProperties(2, 2822400), DsdiffSound(sound)});
}
std::string DstFile(const std::vector<Bytes>& frames) {
  return MakeDsdiff({DsdiffProperties(2, 2822400), DsdiffDstSound(frames)});
}

TEST(SuperCDContainer, PlaysPcmWithoutGapsOrClicks) {
  for (const std::string& file : {MakeDsf(Music(75)), PlainFile(Music(75))}) {
    Playing playing(file);
    ASSERT_TRUE(playing.open);
    EXPECT_EQ(playing.container.duration, 10'000'000);
    EXPECT_EQ(playing.container.bitRate, 2 * 2822400);
    std::vector<int> frames;
    const std::vector<float> pcm = playing.ReadAll<float>(&frames);
    // The filters delay the sound by between 40 and 41 samples. Rounded up and one more, 42 are
    // cut from the first packet; rounded down and one less, 39 follow in an extra packet, the
    // 76th.
    EXPECT_EQ(frames.front(), 588 - 42);
    EXPECT_EQ(frames.back(), 39);
    EXPECT_EQ(frames.size(), 76);
    EXPECT_EQ(pcm.size() / 2, 75 * 588 - 42 + 39);
    PacketList packets;
    EXPECT_FALSE(playing.container.ReadPacket(packets));

    // No step between samples is larger than the tone's own.
    float largest = 0;
    // Left and right alternate, so the previous sample of the same channel is two back.
    for (size_t i = 2; i < pcm.size(); ++i) {
      largest = std::max(largest, std::abs(pcm[i] - pcm[i - 2]));
    }
    // The tone's steepest slope is 0.3 * 2 * pi * 1000 per second, about 0.043 per PCM sample; the
    // last factor leaves 10% of room.
    EXPECT_LT(largest, 0.3 * 2 * M_PI * 1000 / 44100 * 1.1);
  }
}

TEST(SuperCDContainer, HandsOutOneBitSamplesAsTheyAre) {
  const DsdSound sound = Music(20);
  for (const std::string& file : {MakeDsf(sound), PlainFile(sound), DstFile(EncodeDst(sound))}) {
    Playing playing(file, true);
    ASSERT_TRUE(playing.open);
    EXPECT_TRUE(playing.ReadAll<uint8_t>() == sound.bytes);
  }
}

TEST(SuperCDContainer, PlaysDstFilesOfAnyLength) {
  for (int frames : {1, 7, 8, 9}) {
    SCOPED_TRACE(frames);
    const DsdSound sound = Music(frames);
    Playing playing(DstFile(EncodeDst(sound)), true);
    ASSERT_TRUE(playing.open);
    EXPECT_TRUE(playing.ReadAll<uint8_t>() == sound.bytes);
  }
}

TEST(SuperCDContainer, PlaysSilenceForDamagedDstFramesAndNothingElse) {
  const DsdSound sound = Music(30);
  std::vector<Bytes> frames = EncodeDst(sound);
  // Frame 5 carries its own sound uncompressed, so it must come out unchanged and in its place
  // between compressed neighbours.
  frames[5] = WrapPlainDst(std::span(sound.bytes).subspan(5 * 9408, 9408));
  const std::vector<float> plain = Playing(PlainFile(sound)).ReadAll<float>();
  EXPECT_TRUE(Playing(DstFile(frames)).ReadAll<float>() == plain);

  frames[20][0] = 0x01;
  const std::vector<float> damaged = Playing(DstFile(frames)).ReadAll<float>();
  ASSERT_EQ(damaged.size(), plain.size());
  // The filters spread a frame's border over 1 ms to each side.
  const size_t begin = 20 * 588, end = 21 * 588, spread = 2 * 44;
  // Frame 20 covers samples 11,760 to 12,347. Those below 11,672 and above 12,436 must be
  // identical, those from 11,849 to 12,259 silent; the borders between are left unchecked.
  for (size_t i = 0; i < plain.size() / 2; ++i) {
    if (i + spread < begin || i > end + spread) {
      ASSERT_EQ(damaged[2 * i], plain[2 * i]) << i;
    } else if (i > begin + spread && i + spread < end) {
      ASSERT_NEAR(damaged[2 * i], 0, 1e-4) << i;
    }
  }
}

TEST(SuperCDContainer, SeeksAndPlaysOnAfterTheEnd) {
  Playing playing(PlainFile(Music(75)));
  ASSERT_TRUE(playing.open);
  playing.ReadAll<float>();
  int64_t actual = 0;
  EXPECT_TRUE(playing.container.Seek(8'000'000, &actual));
  EXPECT_EQ(actual, 8'000'000);
  // 0.8 seconds is frame 60, so 15 frames remain. The converter has already started, so nothing is
  // cut from the first packet this time, while the end adds its 39 samples again.
  EXPECT_EQ(playing.ReadAll<float>(nullptr, 8'000'000).size() / 2, 15 * 588 + 39);
}

TEST(SuperCDContainer, OffersOneBitSamplesThenPcm) {
  DsdSound sound{6, 5644800, Bytes(6 * 9408 * 2)};
  Playing playing(MakeDsf(sound));
  ASSERT_TRUE(playing.open);
  std::vector<scoped_refptr<Track>> tracks;
  ASSERT_TRUE(playing.container.GetTracks(tracks));
  ASSERT_EQ(tracks.size(), 2);
  const MediaType& dsd = tracks[0]->media_types.at(0);
  EXPECT_EQ(dsd.subtype, MEDIASUBTYPE_DSD);
  const WAVEFORMATEX* format = dsd.WaveFormat();
  EXPECT_EQ(format->nChannels, 6);
  EXPECT_EQ(format->nSamplesPerSec, 5644800);
  EXPECT_EQ(format->nAvgBytesPerSec, 5644800 / 8 * 6);
  EXPECT_EQ(format->nBlockAlign, 6);
  EXPECT_EQ(format->wBitsPerSample, 1);
  const MediaType& pcm = tracks[1]->media_types.at(0);
  EXPECT_EQ(pcm.subtype, MEDIASUBTYPE_IEEE_FLOAT);
  format = pcm.WaveFormat();
  EXPECT_EQ(format->nChannels, 6);
  EXPECT_EQ(format->nSamplesPerSec, 44100);
  EXPECT_EQ(format->nBlockAlign, 24);
  EXPECT_EQ(format->wBitsPerSample, 32);
}

TEST(SuperCDContainer, RefusesWhatItCannotPlay) {
  const struct {
    const char* what;
    std::string file;
  } cases[] = {
      {"nothing", ""},
      {"other data", std::string(1000, 'x')},
      {"a rate of its own", MakeDsf({2, 3072000, Bytes(100'000)})},
      {"7 channels",
       MakeDsdiff({DsdiffProperties(7, 2822400), DsdiffSound({7, 2822400, Bytes(7 * 4704)})})},
      // A compressed frame may be short, whatever it claims to hold.
      {"65,535 channels",
       MakeDsdiff({DsdiffProperties(65535, 2822400), DsdiffDstSound({Bytes(10)})})},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Playing playing(c.file);
    EXPECT_FALSE(playing.open);
    PacketList packets;
    // A failed Open() must leave a container that can still be asked for packets.
    EXPECT_FALSE(playing.container.ReadPacket(packets));
  }
}

}  // namespace
}  // namespace playcore
