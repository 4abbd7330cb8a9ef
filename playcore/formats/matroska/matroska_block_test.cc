/*
 * Parses blocks written out byte by byte, one or more for each lacing and several damaged ones,
 * and compares the frames as text. The strings get explicit lengths because they contain zero
 * bytes.
 */
#include "playcore/formats/matroska/matroska_block.h"

#include <gtest/gtest.h>

namespace playcore {
namespace {

Bytes BytesOf(const std::string& text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

TEST(MatroskaBlock, TakesLacesApart) {
  const std::string long_frame(300, 'a');
  // In the case of differences, 0x82 is 2, 0xC0 adds 64 - 63 = 1 and 0x5F 0xFE adds 8190 - 8191 =
  // -1. That makes 2, 3 and 2, and the last frame gets the 2 bytes left of 9.
  const struct {
    const char* what;
    std::string data;
    std::vector<std::string> frames;  // none: damaged
  } cases[] = {
      {"one frame", std::string("\x81\0\0\x80", 4) + "abc", {"abc"}},
      {"sizes in runs of 255",
       std::string("\x81\0\0\x82\2\xFF\x2D\1", 8) + long_frame + "bcc",
       {long_frame, "b", "cc"}},
      {"equal sizes", std::string("\x81\0\0\x84\2", 5) + "aabbcc", {"aa", "bb", "cc"}},
      {"sizes as differences",
       std::string("\x81\0\0\x86\3\x82\xC0\x5F\xFE", 9) + "aabbbcccd",
       {"aa", "bbb", "cc", "cd"}},
      {"the first frame is longer than the block", std::string("\x81\0\0\x82\1\5", 6) + "abc", {}},
      {"a size below 0", std::string("\x81\0\0\x86\2\x81\x80", 7) + "abc", {}},
      {"cut off in the sizes", std::string("\x81\0\0\x82\2\xFF", 6), {}},
      {"cut off in the head", std::string("\x81\0\0", 3), {}},
      {"nothing", "", {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto block = MatroskaBlock::Parse(BytesOf(c.data));
    // A parsed block has at least its last frame, so an empty list can stand for damage.
    ASSERT_EQ(block.has_value(), !c.frames.empty());
    if (!block) continue;
    std::vector<std::string> frames;
    for (Bytes frame : block->frames) frames.emplace_back(frame.begin(), frame.end());
    EXPECT_EQ(frames, c.frames);
  }
}

}  // namespace
}  // namespace playcore
