/*
 * Encodes generated tones as DST frames, decodes them and expects the same bytes back, then feeds
 * the decoder damaged frames and checks how it refuses them. Decode() in the fixture runs one
 * frame through a fresh decoder and leaves the sound and both standard streams in members, to be
 * looked at before the next call. Valid frames come from EncodeDst() with a layout of segments,
 * filters and tables; broken headers are written field by field with Bits().
 */
#include "playcore/formats/dsd/dst/dst_frame_decoder.h"

#include <gtest/gtest.h>

#include <random>

#include "playcore/formats/dsd/testing/dst_encoder.h"

namespace playcore {
namespace {

using Bytes = std::vector<uint8_t>;

// A frame lasts 1/75 s: at 2822400 Hz that is 37632 bits or 4704 bytes a channel, so 9408 bytes
// for two channels.
Bytes MusicFrame(int channels, int rate = 2822400) {
  return Modulate(Tone(440, 0.4), rate / 75, channels, rate).bytes;
}

class DstFrameDecoderTest : public testing::Test {
 protected:
  int Decode(const Bytes& frame, int channels = 2, int rate_factor = 64) {
    DstFrameDecoder decoder;
    EXPECT_EQ(decoder.init(channels, rate_factor), 0);
    // The same 9408 bytes, counted as 2 * 64 * 588 / 8. The fill of 0x55 shows afterwards whether
    // the decoder wrote anything.
    output_.assign(channels * rate_factor * 588 / 8, 0x55);
    testing::internal::CaptureStderr();
    testing::internal::CaptureStdout();
    // The 7 is the frame's number, which some of the messages repeat.
    int result = decoder.decode(frame.data(), output_.data(), frame.size(), 7);
    errors_ = testing::internal::GetCapturedStderr();
    standard_output_ = testing::internal::GetCapturedStdout();
    return result;
  }

  Bytes output_;
  std::string errors_;
  std::string standard_output_;
};

TEST_F(DstFrameDecoderTest, DecodesAllFormsOfFrame) {
  const Bytes frame = MusicFrame(2);
  const DstLayout plain = FitDstLayout(frame, 2);
  struct Case {
    const char* what;
    DstLayout layout;
  };
  std::vector<Case> cases = {{"a filter and a table for each channel", plain}};
  // Starts from a fresh copy of the plain layout, so that no change reaches the next case.
  auto add = [&](const char* what, auto change) {
    cases.push_back({what, plain});
    change(cases.back().layout);
  };
  // A segment here is a length in bytes and a table's number. The last one has length 0, since it
  // takes what is left. Resizing drops the second table, which no segment names any more.
  add("one for both channels", [](DstLayout& layout) {
    for (auto* tables : {&layout.filters, &layout.probabilities}) {
      tables->segments = {{{0, 0}}, {{0, 0}}};
      tables->tables.resize(1);
    }
  });
  add("one filter, two tables", [](DstLayout& layout) {
    layout.filters.segments = {{{0, 0}}, {{0, 0}}};
    layout.filters.tables.resize(1);
    layout.half_probability = false;
  });
  // A probability table of one entry is read back as 128 without the entry being told, so no other
  // value would fit here.
  add("filters of 1 and of 128 places, a table of 1 entry", [&](DstLayout& layout) {
    layout.filters.tables = {{-200}, FitDstLayout(frame, 2, 128).filters.tables[1]};
    layout.probabilities.tables[0] = {128};
  });
  // The lengths 128, 1000 and 2000 leave 1576 of the 4704 bytes to the fourth segment. Four
  // segments are the most, and 128 bytes the least, that filters may have.
  add("segments that all share", [](DstLayout& layout) {
    for (auto* tables : {&layout.filters, &layout.probabilities}) {
      tables->segments = {{{128, 0}, {1000, 1}, {2000, 0}, {0, 1}},
                          {{128, 0}, {1000, 1}, {2000, 0}, {0, 1}}};
    }
  });
  // Eight segments are the most for probability tables, and 4 bytes the shortest: the seven
  // lengths add up to 508 and leave 4196 bytes.
  add("segments of each channel, and others for the tables", [](DstLayout& layout) {
    layout.filters.segments = {{{3000, 0}, {0, 1}}, {{1500, 1}, {1500, 0}, {0, 1}}};
    layout.probabilities.segments = {
        {{4, 0}, {8, 1}, {16, 0}, {32, 1}, {64, 0}, {128, 1}, {256, 0}, {0, 1}}, {{0, 1}}};
  });
  // Methods 0 to 2 predict an entry from the 1 to 3 before it; the reader refuses 3.
  for (int method = 0; method < 3; ++method) {
    add("coded tables", [method](DstLayout& layout) {
      layout.filters.method = method;
      layout.probabilities.method = method;
    });
  }
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Decode(EncodeDst(frame, 2, c.layout)), 0) << errors_ << standard_output_;
    EXPECT_TRUE(output_ == frame);
  }
}

TEST_F(DstFrameDecoderTest, DecodesAllFormats) {
  for (int channels : {1, 2, 5, 6}) {
    for (int factor : {64, 128}) {
      SCOPED_TRACE(testing::Message() << channels << " channels, DSD" << factor);
      const Bytes frame = MusicFrame(channels, factor * 44100);
      const Bytes coded = EncodeDst(frame, channels, FitDstLayout(frame, channels));
      EXPECT_LT(coded.size(), frame.size() / 2);
      EXPECT_EQ(Decode(coded, channels, factor), 0);
      EXPECT_TRUE(output_ == frame);
      EXPECT_EQ(Decode(WrapPlainDst(frame), channels, factor), 0);
      EXPECT_TRUE(output_ == frame);
    }
  }
  // Six channels are the most that the header's arrays hold.
  EXPECT_EQ(DstFrameDecoder().init(7, 64), -1);
}

// Writes the fields of a frame's header, each a value and its width.
Bytes Bits(std::initializer_list<std::pair<int, int>> fields) {
  // Whatever follows the given fields reads as zeros.
  Bytes bytes(4000);
  size_t position = 0;
  for (auto [value, width] : fields) {
    while (width-- > 0) {
      // Highest bit first: {1, 1} and {0b110, 3} make 1110 0000, the byte 0xE0.
      bytes[position / 8] |= (value >> width & 1) << (7 - position % 8);
      ++position;
    }
  }
  return bytes;
}

TEST_F(DstFrameDecoderTest, RefusesDamagedFrames) {
  // One segment and one table for all, no half probability.
  const std::pair<int, int> kCoded = {1, 1}, kOneSegment = {0b111, 3}, kOneTable = {0b11, 2},
                            kHalf = {0, 2};
  // The widths follow from 4704 bytes a channel. Less the last segment's 128 there is room for
  // 4576, so a resolution takes 13 bits; in units of 128 that is 35, so a length takes 6. The
  // coefficient out of range comes from a first entry of 255, which predicts 255 again, and a
  // difference of 1: 256 is one too many.
  const struct {
    const char* message;
    Bytes frame;
    // Faults in the filters' entries are told on stdout, the others on stderr.
    bool on_standard_output = false;
  } cases[] = {
      {"", {}},
      {"", {0, 1, 2, 3}},  // too short for what it holds
      {"ERROR: Illegal stuffing pattern in frame 7!\n", Bits({{0, 2}, {1, 6}})},
      {"ERROR: Invalid segment resolution!\n", Bits({kCoded, {0b110, 3}, {0, 13}})},
      {"ERROR: Invalid segment length!\n", Bits({kCoded, {0b110, 3}, {1, 13}, {127, 13}})},
      {"ERROR: Too many segments for this channel!\n",
       Bits({kCoded, {0b110, 3}, {128, 13}, {1, 6}, {0, 1}, {1, 6}, {0, 1}, {1, 6}, {0, 1}})},
      {"ERROR: Invalid table number for segment!\n",
       Bits({kCoded, {0b110, 3}, {128, 13}, {1, 6}, {1, 1}, {0b10, 2}, {1, 1}, {3, 2}})},
      {"ERROR: Mapping can't be the same for all channels!\n",
       Bits({kCoded, {0b101, 3}, {0, 1}, {128, 13}, {1, 6}, {1, 1}, {0b11, 2}})},
      {"ERROR: Not same number of segments for filters and Ptables!\n",
       Bits({kCoded, {0, 1}, {0b11, 2}, {0b10, 2}, {128, 13}, {1, 6}, {1, 1}, {0b11, 2}})},
      {"ERROR: Invalid coefficient coding method!\n",
       Bits({kCoded, kOneSegment, kOneTable, kHalf, {0, 7}, {1, 1}, {0, 2}}), true},
      {"ERROR: Invalid coefficient coding method!\n",
       Bits({kCoded, kOneSegment, kOneTable, kHalf, {31, 7}, {1, 1}, {3, 2}}), true},
      {"ERROR: filter coefficient out of range!\n",
       Bits({kCoded,
             kOneSegment,
             kOneTable,
             kHalf,
             {1, 7},
             {1, 1},
             {0, 2},
             {255, 9},
             {0, 3},
             {0b010, 3}}),
       true},
      {"ERROR: Ptable entry out of range!\n", Bits({kCoded,
                                                    kOneSegment,
                                                    kOneTable,
                                                    kHalf,
                                                    {0, 7},
                                                    {0, 1},
                                                    {1, 9},
                                                    {1, 6},
                                                    {1, 1},
                                                    {0, 2},
                                                    {127, 7},
                                                    {0, 3},
                                                    {0b010, 3}})},
      {"ERROR: Illegal arithmetic code in frame 7!\n",
       Bits({kCoded, kOneSegment, kOneTable, kHalf, {0, 7}, {0, 1}, {1, 9}, {0, 6}, {1, 1}})},
      // Nothing but zeros from here on: a number that never ends.
      {"", Bits({kCoded, kOneSegment, kOneTable, kHalf, {1, 7}, {1, 1}, {0, 2}, {1, 9}, {0, 3}})},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.message);
    EXPECT_EQ(Decode(c.frame), -1);
    EXPECT_EQ(c.on_standard_output ? standard_output_ : errors_, c.message);
    // These faults all show before any sound is written, so the fill must be whole.
    EXPECT_TRUE(output_ == Bytes(9408, 0x55));
  }
}

TEST_F(DstFrameDecoderTest, KeepsWhatItDecodedBeforeAnError) {
  const Bytes frame = MusicFrame(2);
  Bytes coded = EncodeDst(frame, 2, FitDstLayout(frame, 2));
  // Ten zero bytes behind the arithmetic code: the sound comes out whole, and still the call
  // fails.
  coded.resize(coded.size() + 10);
  EXPECT_EQ(Decode(coded), -1);
  EXPECT_EQ(errors_, "ERROR: Arithmetic decoding error!\n");
  EXPECT_TRUE(output_ == frame);
}

// The results aren't checked, as a changed frame may still decode; it is enough that each call
// returns. The fixed seed gives the same 300 frames in each run.
TEST_F(DstFrameDecoderTest, SurvivesAnyBytes) {
  const Bytes frame = MusicFrame(2);
  const Bytes good = EncodeDst(frame, 2, FitDstLayout(frame, 2));
  std::mt19937 random(1);
  for (int i = 0; i < 300; ++i) {
    Bytes bad = good;
    // The damage falls on the front of the frame, where its header begins.
    for (int k = 0; k < 3; ++k) bad[random() % 60] = static_cast<uint8_t>(random());
    Decode(bad);
  }
}

}  // namespace
}  // namespace playcore
