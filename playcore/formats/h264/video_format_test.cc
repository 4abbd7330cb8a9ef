/*
 * Builds format blocks by hand, one kind with a bare bitmap header and two with an MPEG sequence
 * header, and checks the size and the reduced aspect read from them.
 */
#include "playcore/formats/h264/video_format.h"

#include <gtest/gtest.h>

#include <cstring>

#include "platform/video/pixels/picture.h"

namespace playcore {
namespace {

// 352 x 240 by its sequence header.
MediaType Mpeg(const GUID& format_type, BYTE aspect_code) {
  const bool first = format_type == FORMAT_MPEGVideo;
  MediaType type;
  type.format_type = format_type;
  // The sequence header begins at 96 or 132, behind everything else; its length of 8 goes into the
  // low byte of the field at 92 or 116.
  type.format.resize(first ? 96 : 132);
  type.format[first ? 92 : 116] = 8;
  // The start code, 12 bits each of width and height, and the aspect code in the high half of the
  // last byte.
  for (int byte : {0, 0, 1, 0xB3, 0x16, 0x00, 0xF0, aspect_code << 4}) type.format.push_back(byte);
  return type;
}

MediaType H264(LONG width, LONG height, LONG x_pels = 0, LONG y_pels = 0) {
  MediaType type;
  type.major_type = MEDIATYPE_Video;
  type.subtype = SubtypeOfTag(FourCC("H264"));
  type.format_type = FORMAT_VideoInfo;
  type.AllocateFormat<VIDEOINFOHEADER>()->bmiHeader = {40, width,  height, 1, 24, 0,
                                                       0,  x_pels, y_pels, 0, 0};
  return type;
}

TEST(VideoFormat, TellsSizeAndAspect) {
  MediaType cut_off = H264(640, 480);
  // One byte less than VIDEOINFOHEADER needs.
  cut_off.format.pop_back();
  const struct {
    MediaType type;
    std::optional<VideoFormatInfo> info;
  } cases[] = {
      {H264(640, 480), {{640, 480, 4, 3}}},
      {H264(720, 576, 45'000'000, 64'000'000), {{720, 576, 16, 9}}},
      {Mpeg(FORMAT_MPEGVideo, 12), {{352, 240, 107, 80}}},
      {Mpeg(FORMAT_MPEG2Video, 3), {{352, 240, 16, 9}}},
      {Mpeg(FORMAT_MPEG2Video, 1), {{352, 240, 22, 15}}},
      {cut_off, std::nullopt},
      {MediaType(), std::nullopt},
  };
  // The index tells which case failed.
  for (const auto& c : cases) EXPECT_EQ(GetVideoFormatInfo(c.type), c.info) << &c - cases;
}

}  // namespace
}  // namespace playcore
