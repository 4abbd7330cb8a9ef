/*
 * Checks the filter alone for the types it takes and offers, and then in a small graph behind
 * QuickTimeSplitter, with clips that ffmpeg makes on the spot. Decoded pictures are compared byte
 * by byte with ffmpeg's own output. Playing again from a target shows which picture comes first
 * after a seek.
 */
#include "playcore/formats/h264/h264_decoder_filter.h"

#include <gtest/gtest.h>

#include "playcore/formats/h264/video_format.h"
#include "playcore/formats/mp4/quick_time_splitter.h"
#include "playcore/formats/testing/played_samples.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

MediaType H264(LONG width, LONG height) {
  MediaType type;
  type.major_type = MEDIATYPE_Video;
  type.subtype = SubtypeOfTag(FourCC("H264"));
  type.format_type = FORMAT_VideoInfo;
  BITMAPINFOHEADER& header = type.AllocateFormat<VIDEOINFOHEADER>()->bmiHeader;
  header.biWidth = width;
  header.biHeight = height;
  return type;
}

TEST(H264DecoderFilter, OffersSixTypesOfSizesThatItCanWrite) {
  const auto filter = zenmo::Make<H264DecoderFilter>(nullptr);
  // No width, one more than the largest side, a height whose absolute value does not fit, and a
  // negative width.
  for (const MediaType& type : {H264(0, 16), H264(8193, 16), H264(16, INT32_MIN), H264(-4, 4)}) {
    EXPECT_EQ(filter->SetMediaType(PinDirection::kInput, &type), VFW_E_TYPE_NOT_ACCEPTED);
  }
  const MediaType input = H264(641, 481);
  ASSERT_EQ(filter->SetMediaType(PinDirection::kInput, &input), S_OK);
  const GUID subtypes[] = {MEDIASUBTYPE_NV12, MEDIASUBTYPE_YV12, MEDIASUBTYPE_YUY2};
  MediaType type;
  for (int i = 0; i < 6; ++i) {
    ASSERT_EQ(filter->GetMediaType(i, &type), S_OK);
    EXPECT_EQ(type.subtype, subtypes[i / 2]);
    EXPECT_EQ(type.format_type, i % 2 ? FORMAT_VideoInfo2 : FORMAT_VideoInfo);
    // Odd sides are rounded up where colour is shared: 12-bit formats share it both ways, so 641 x
    // 481 takes 642 * 482 * 3 / 2 = 464,166 bytes. YUY2 shares it only across, so its 481 rows
    // stay: 617,604 bytes.
    EXPECT_EQ(+GetBitmapInfoHeader(type)->biSizeImage, i < 4 ? 642u * 482 * 3 / 2 : 642u * 2 * 481);
    EXPECT_EQ(filter->CheckTransform(&input, &type), S_OK);
  }
  EXPECT_EQ(filter->GetMediaType(6, &type), VFW_S_NO_MORE_ITEMS);
}

// Connects with one of the formats of 12 bits a pixel, as a renderer may ask it to.
class DecoderInto : public H264DecoderFilter {
 public:
  explicit DecoderInto(const GUID& subtype) : H264DecoderFilter(nullptr), subtype_(subtype) {}

  // Only the subtype changes. The first type offered is NV12, whose size in bytes holds for the
  // other 12-bit formats too. Past the last position the base's result still ends the search.
  HRESULT GetMediaType(int position, MediaType* out) override {
    const HRESULT result = H264DecoderFilter::GetMediaType(position, out);
    out->subtype = subtype_;
    return result;
  }

 private:
  const GUID subtype_;
};

TEST(H264DecoderFilter, GivesEveryPictureAsFfmpegDoes) {
  constexpr int64_t kFrame = 400'000;
  // Each encoding tries another feature of the stream, and raw makes ffmpeg write the planes in
  // the subtype's order. YV12 has V before U, hence swapuv; I420 and IYUV are yuv420p as it
  // stands.
  const struct {
    GUID subtype;
    std::string encoding;
    std::string raw;
  } cases[] = {
      {MEDIASUBTYPE_NV12, "-bf 3", "-pix_fmt nv12"},
      {MEDIASUBTYPE_YV12, "-flags +ildct+ilme", "-vf swapuv"},
      {MEDIASUBTYPE_I420, "-profile:v baseline", ""},
      {MEDIASUBTYPE_IYUV, "-x264-params slices=3", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.encoding);
    const std::string clip = test::MakeMedia(
        "clip.mp4", "-f lavfi -i testsrc2=s=100x76:r=25:d=0.8 -pix_fmt yuv420p " + c.encoding);
    const std::string wanted =
        test::ReadFile(test::MakeMedia("clip.raw", "-i " + clip + " -f rawvideo " + c.raw));
    test::SmallGraph graph(test::ReadFile(clip), zenmo::Make<QuickTimeSplitter>(nullptr, nullptr),
                           zenmo::Make<DecoderInto>(c.subtype));
    const std::vector<test::PlayedSample> pictures = graph.Play();
    // 0.8 seconds at 25 pictures a second.
    ASSERT_EQ(pictures.size(), 20u);
    std::string decoded;
    for (int i = 0; i < 20; ++i) {
      // Counted from the first picture, which need not start at 0.
      EXPECT_EQ(pictures[i].start, pictures[0].start + i * kFrame);
      EXPECT_EQ(pictures[i].stop, pictures[i].start + kFrame);
      decoded += pictures[i].data;
    }
    // Not EXPECT_EQ, which would print the raw pictures when they differ.
    EXPECT_TRUE(decoded == wanted);

    // What is over at the target is decoded, but not delivered.
    const std::vector<test::PlayedSample> rest = graph.Play(pictures[12].stop);
    // The target is where picture 12 stops and 13 starts, so 13 to 19 remain. Picture 13 is due at
    // 0, which drops the one held back before it.
    ASSERT_EQ(rest.size(), 7u);
    EXPECT_EQ(rest[0].start, 0);
    EXPECT_TRUE(rest[0].data == pictures[13].data);
  }
}

TEST(H264DecoderFilter, FindsItsParametersAmongThePictures) {
  std::string clip = test::ReadFile(
      test::MakeMedia("avc3.mp4",
                      "-f lavfi -i testsrc2=s=64x48:r=25:d=0.4 -pix_fmt yuv420p -tag:v avc3 "
                      "-bsf:v dump_extra"));
  // Nine bytes on from the box's name are four of the name and five of the record's head. The two
  // bytes there become counts of zero sequence and zero picture sets, so the decoder has to find
  // them in the packets. The length stays, so no offset in the file moves.
  clip.replace(clip.find("avcC") + 9, 2, std::string("\xE0\0", 2));  // none in the record
  test::SmallGraph graph(clip, zenmo::Make<QuickTimeSplitter>(nullptr, nullptr),
                         zenmo::Make<DecoderInto>(MEDIASUBTYPE_NV12));
  EXPECT_EQ(graph.Play().size(), 10u);
}

TEST(H264DecoderFilter, BeginsWithThePictureThatLastsIntoTheSegment) {
  const std::string slides = test::ReadFile(test::MakeMedia(
      "slides.mp4",
      "-f lavfi -i testsrc2=s=64x48:r=10:d=2 -vf \"setpts='PTS+if(gte(N,10),8/TB,0)'\" "
      "-fps_mode vfr -pix_fmt yuv420p"));
  test::SmallGraph graph(slides, zenmo::Make<QuickTimeSplitter>(nullptr, nullptr),
                         zenmo::Make<DecoderInto>(MEDIASUBTYPE_NV12));
  const std::vector<test::PlayedSample> all = graph.Play();
  ASSERT_EQ(all.size(), 20u);
  // Pictures come every 0.1 seconds, but from number 10 on they are 8 seconds late. So number 9
  // starts at 0.9 and lasts until number 10 at 9 seconds. A target of 5 seconds begins with 9, one
  // of exactly 9 seconds with 10. In the third case no picture follows, so only EndOfStream can
  // let the last one out.
  const struct {
    const char* what;
    int64_t target;
    size_t first;
  } cases[] = {
      {"in the middle of a long one", 5 * kUnitsPerSecond, 9},
      {"when the next is due", 9 * kUnitsPerSecond, 10},
      {"in the last one", all.back().start + 1, 19},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::vector<test::PlayedSample> rest = graph.Play(c.target);
    ASSERT_EQ(rest.size(), 20 - c.first);
    EXPECT_TRUE(rest[0].data == all[c.first].data);
  }
}

}  // namespace
}  // namespace playcore
