/*
 * Feeds whole, cut and empty configuration records to a track and checks the media type that it
 * builds, or that it builds none.
 */
#include "playcore/formats/h264/h264_video_track.h"

#include <gtest/gtest.h>

namespace playcore {
namespace {

TEST(H264VideoTrack, HandsTheParameterSetsToTheDecoder) {
  // Profile 0x64 is 100 and level 0x1E is 30. The low two bits of 0xFF are 3, which means lengths
  // of four bytes.
  const std::string head("\1\x64\0\x1E\xFF", 5);
  // 0xE1 counts one sequence set in its low five bits: "ab". Two picture sets follow, "c" and
  // "def". The explicit size keeps the zero bytes in the string.
  const std::string sets = head + std::string("\xE1\0\2ab\2\0\1c\0\3def", 14);
  const struct {
    const char* what;
    std::string record;
    std::string config;  // none: no media type
  } cases[] = {
      {"one sequence and two picture sets", sets, std::string("\0\2ab\0\1c\0\3def", 12)},
      {"the last one is cut off", sets.substr(0, sets.size() - 1), ""},
      {"no picture sets", head + std::string("\xE1\0\2ab", 5), ""},
      {"the head alone", head, ""},
      {"nothing", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    scoped_refptr<H264VideoTrack> track = new H264VideoTrack(1);
    track->display_width = track->display_height = 1;
    track->SetRecord({reinterpret_cast<const uint8_t*>(c.record.data()), c.record.size()});
    track->BuildMediaType();
    ASSERT_EQ(track->media_types.size(), c.config.empty() ? 0u : 1u);
    if (c.config.empty()) continue;
    const auto* info = track->media_types[0].Format<MPEG2VIDEOINFO>();
    EXPECT_EQ(
        std::string(reinterpret_cast<const char*>(info->dwSequenceHeader), info->cbSequenceHeader),
        c.config);
    EXPECT_EQ(info->dwProfile, 100u);
    EXPECT_EQ(info->dwLevel, 30u);
    EXPECT_EQ(info->dwFlags, 4u);  // bytes of a length
  }
}

}  // namespace
}  // namespace playcore
