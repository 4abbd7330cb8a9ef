/*
 * Checks the media types that audio and video tracks build from what a container has set on them.
 * The audio tests send a codec name and its private data through TypesOf and look at the subtypes,
 * the block sizes and the Vorbis headers inside. The video tests use a track with a fixed decoder
 * configuration, and look at the frame time, the aspect ratio and the number of types.
 */
#include <gtest/gtest.h>

#include "playcore/formats/splitter/audio_track.h"
#include "playcore/formats/splitter/video_track.h"
#include "playcore/formats/vorbis/vorbis_format.h"

namespace playcore {
namespace {

constexpr GUID kFlacFramed = GUID::Parse("1541C5C0-CDDF-477D-BC0A-86F8AE7F8354");

// Everything but the codec and its private data is fixed here, so the expected values below come
// from these numbers. The fields must be set before BuildMediaType, which reads them.
std::vector<MediaType> TypesOf(const std::string& codec, const std::string& private_data) {
  scoped_refptr<AudioTrack> track = new AudioTrack(1);
  track->SetCodecId(codec);
  track->SetCodecPrivate(private_data.data(), private_data.size());
  track->format_tag = 0x55;
  track->channels = 2;
  track->sample_rate = 44100;
  track->average_bytes_per_second = 16000;
  track->BuildMediaType();
  return track->media_types;
}

TEST(AudioTrack, OffersTheTypesOfItsCodec) {
  // These are the three headers of 30, 15 and 40 bytes. The lacing gives only the first two sizes,
  // 0x1E and 0x0F, and the last header takes the rest. With the 28 bytes of fixed fields before
  // them, the block has 28 + 85 = 113 bytes.
  const std::string headers(85, 'h');
  // A WAVEFORMATEX has 18 bytes and the private data follows it: 18 + 5 = 23 for the first case,
  // 18 + 34 = 52 for FLAC. In the Vorbis cases, headers that can't be taken apart cost only the
  // type that carries them, and the plain type remains. Counted headers have a size of two bytes,
  // low byte first, before each: 1 + 2 + 0 bytes and the 28 make 31.
  const struct {
    const char* what;
    const char* codec;
    std::string data;
    std::vector<std::pair<GUID, size_t>> types;  // subtype and size of the format block
    // Here -1 stands for a first type whose block isn't a WAVEFORMATEX, so there is no cbSize to
    // compare.
    int extra_size;                              // as the first type tells it
  } cases[] = {
      {"any codec", "A_MPEG/L3", "12345", {{SubtypeOfTag(0x55), 23}}, 5},
      {"letters of another case", "a_vorbis", "", {{SubtypeOfTag(0x55), 18}}, 0},
      {"bytes without their count", "Real", "0123456789", {{SubtypeOfTag(0x55), 28}}, 0},
      {"FLAC", "A_FLAC", std::string(34, 'f'), {{SubtypeOfTag(0xF1AC), 52}, {kFlacFramed, 52}}, 34},
      {"laced headers of 30, 15 and 40 bytes",
       "A_VORBIS",
       "\x02\x1E\x0F" + headers,
       {{MEDIASUBTYPE_VorbisHeaders, 113}, {MEDIASUBTYPE_Vorbis, 24}},
       -1},
      {"four laced headers",
       "A_VORBIS",
       "\x03\x01\x01\x01" + headers,
       {{MEDIASUBTYPE_Vorbis, 24}},
       -1},
      {"sizes beyond the data",
       "A_VORBIS",
       "\x02\x1E\xFF\x01" + headers,
       {{MEDIASUBTYPE_Vorbis, 24}},
       -1},
      {"lacing without end", "A_VORBIS", "\x02\xFF\xFF", {{MEDIASUBTYPE_Vorbis, 24}}, -1},
      {"counted headers",
       "A_VORBIS/OGG",
       std::string("\x01\0a\x02\0bb\x00\0", 9),
       {{MEDIASUBTYPE_VorbisHeaders, 31}, {MEDIASUBTYPE_Vorbis, 24}},
       -1},
      {"a counted header that is cut off",
       "A_VORBIS/OGG",
       std::string("\x01\0a\x02\0b", 6),
       {{MEDIASUBTYPE_Vorbis, 24}},
       -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::vector<MediaType> types = TypesOf(c.codec, c.data);
    // Has to end the test on a mismatch, as the loop uses one index for both lists.
    ASSERT_EQ(types.size(), c.types.size());
    for (size_t i = 0; i < types.size(); ++i) {
      EXPECT_EQ(types[i].major_type, MEDIATYPE_Audio);
      EXPECT_EQ(types[i].subtype, c.types[i].first);
      EXPECT_EQ(types[i].format.size(), c.types[i].second);
    }
    if (c.extra_size >= 0) {
      EXPECT_EQ(types[0].Format<WAVEFORMATEX>()->cbSize, c.extra_size);
    }
  }
}

TEST(AudioTrack, PutsTheVorbisHeadersIntoTheFormat) {
  // One header less than there are comes first, then the sizes 1 and 2; the third header has the 3
  // bytes left. The literal is in two pieces because the hex escape would otherwise take in the
  // letters after it.
  const std::vector<MediaType> laced = TypesOf("A_VORBIS",
                                               "\x02\x01\x02"
                                               "abbccc");
  const auto* headers = laced.at(0).Format<VorbisHeadersFormat>();
  EXPECT_EQ(headers->channels, 2u);
  EXPECT_EQ(headers->sample_rate, 44100u);
  // For laced headers the bit rate stays unknown, which is 0 in this format and -1 in the plain
  // one.
  EXPECT_EQ(headers->bit_rate, 0u);
  EXPECT_EQ(headers->header_size[2], 3u);
  EXPECT_EQ(std::string(laced[0].format.begin() + 28, laced[0].format.end()), "abbccc");
  EXPECT_EQ(laced.at(1).Format<VorbisFormat>()->bit_rate, -1);

  const std::string counted("\x01\0a\x01\0b\x01\0c", 9);
  const std::vector<MediaType> ogg = TypesOf("A_VORBIS/OGG", counted);
  // The 16,000 bytes a second from TypesOf, times 8.
  EXPECT_EQ(ogg.at(0).Format<VorbisHeadersFormat>()->bit_rate, 128000u);
  EXPECT_EQ(ogg.at(1).Format<VorbisFormat>()->bit_rate, 128000);

  // One byte is too short for even the first count. Only the plain type is left, and it doesn't
  // take over the 2 channels and 44,100 Hz of the track.
  const std::vector<MediaType> bare = TypesOf("A_VORBIS/OGG", "x");
  EXPECT_EQ(bare.at(0).Format<VorbisFormat>()->channels, 0);
  EXPECT_EQ(bare.at(0).Format<VorbisFormat>()->sample_rate, 0u);
}

class TestVideoTrack : public VideoTrack {
 public:
  TestVideoTrack() : VideoTrack(1) {
    fourcc = "AVC1";
    pixel_width = 640;
    pixel_height = 480;
    display_width = 16;
    display_height = 9;
  }
  bool GetDecoderConfig(std::vector<uint8_t>& config) override {
    config = {1, 2, 3};
    return true;
  }
};

TEST(VideoTrack, DescribesThePicture) {
  // A usable frame rate wins over the duration: 10,000,000 / 25 = 400,000, although the duration
  // is 1. Without one, 40,000,000 ns / 100 gives the same. The rate of 1e-30 would give a time far
  // beyond 64 bits, so it has to count as none.
  const struct {
    const char* what;
    float frame_rate;
    int64_t default_duration;
    int64_t frame_time;
  } cases[] = {
      {"by frame rate", 25, 1, 400'000},
      {"by duration", 0, 40'000'000, 400'000},
      {"not at all", 0, 0, 0},
      {"by a rate that is none", 1e-30f, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    scoped_refptr<TestVideoTrack> track = new TestVideoTrack;
    track->frame_rate = c.frame_rate;
    track->default_duration = c.default_duration;
    track->BuildMediaType();
    ASSERT_EQ(track->media_types.size(), 1u);
    const MediaType& type = track->media_types[0];
    // The letters AVC1, with the first one in the lowest byte.
    EXPECT_EQ(type.subtype, SubtypeOfTag(0x31435641));
    // 132 bytes of fixed fields and the 3 of the configuration, with no padding after them.
    ASSERT_EQ(type.format.size(), 135u);
    const auto* video = type.Format<VIDEOINFOHEADER2>();
    EXPECT_EQ(video->AvgTimePerFrame, c.frame_time);
    EXPECT_EQ(video->dwPictAspectRatioX, 16u);
    EXPECT_EQ(type.format.back(), 3);
  }
  // One missing side is enough to lose the type that the decoder configuration gave.
  scoped_refptr<TestVideoTrack> flat = new TestVideoTrack;
  flat->display_height = 0;
  flat->BuildMediaType();
  EXPECT_TRUE(flat->media_types.empty());
}

TEST(VideoTrack, OffersATypeWithoutAspectRatioAgainWithOne) {
  MediaType plain;
  plain.format_type = FORMAT_VideoInfo;
  plain.AllocateFormat<VIDEOINFOHEADER>()->bmiHeader.biWidth = 640;
  scoped_refptr<TestVideoTrack> track = new TestVideoTrack;
  track->frame_rate = 25;
  track->media_types.push_back(plain);
  track->BuildMediaType();
  // The type put in beforehand, the one from the decoder configuration, and at the end the copy
  // with an aspect ratio.
  ASSERT_EQ(track->media_types.size(), 3u);
  const MediaType& wider = track->media_types.back();
  EXPECT_EQ(wider.format_type, FORMAT_VideoInfo2);
  ASSERT_EQ(wider.format.size(), sizeof(VIDEOINFOHEADER2));
  const auto* video = wider.Format<VIDEOINFOHEADER2>();
  EXPECT_EQ(video->AvgTimePerFrame, 400'000);
  EXPECT_EQ(video->dwPictAspectRatioY, 9u);
  // The width has moved with its bitmap header, behind the inserted fields.
  EXPECT_EQ(video->bmiHeader.biWidth, 640);
}

}  // namespace
}  // namespace playcore
