#include "playcore/formats/dsd/dst/dst_decoder_pool.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include "playcore/formats/dsd/testing/dst_encoder.h"

namespace playcore {
namespace {

using Bytes = std::vector<uint8_t>;

constexpr int kFrameSize = 9408;

class DstDecoderPoolTest : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(pool_.Start(2, 2822400), 0); }

  // What comes out: the byte that fills the frame, -1 for nothing.
  int Decode(const Bytes& frame) { return Decode(frame.data(), frame.size()); }
  int Decode(const uint8_t* frame, int length) {
    const uint8_t* decoded = pool_.Decode(frame, length, outputs_[pool_.current()].data());
    if (!decoded) return -1;
    EXPECT_TRUE(Bytes(decoded, decoded + kFrameSize) == Bytes(kFrameSize, decoded[0]));
    return decoded[0];
  }

  std::array<Bytes, 8> outputs_ = [] {
    std::array<Bytes, 8> outputs;
    outputs.fill(Bytes(kFrameSize));
    return outputs;
  }();
  DstDecoderPool pool_;
};

Bytes FrameOf(uint8_t byte) { return WrapPlainDst(Bytes(kFrameSize, byte)); }

TEST_F(DstDecoderPoolTest, HandsFramesOutInOrderSevenLater) {
  std::vector<Bytes> frames;
  for (int i = 0; i < 30; ++i) frames.push_back(FrameOf(i));
  for (int i = 0; i < 30; ++i) EXPECT_EQ(Decode(frames[i]), i < 7 ? -1 : i - 7);
  for (int i = 23; i < 30; ++i) EXPECT_EQ(Decode(nullptr, 0), i);
  EXPECT_EQ(Decode(nullptr, 0), -1);
}

TEST_F(DstDecoderPoolTest, MakesSilenceOfWhatItCannotDecode) {
  const Bytes good = FrameOf(1);
  const Bytes refused = {0x01};
  // Reading a page that isn't there is a processor fault.
  void* page = mmap(nullptr, 1 << 16, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  // The slot that has crashed gets good frames in the second round. It can't crash
  // again: the thread sanitizer leaves its thread without signals.
  for (int round = 0; round < 2; ++round) {
    Decode(good);
    Decode(refused);
    Decode(static_cast<uint8_t*>(page), kFrameSize + 1);
    for (int i = 0; i < 4; ++i) Decode(good);
    EXPECT_EQ(Decode(good), 1);
    EXPECT_EQ(Decode(nullptr, 0), 0xAA);
    EXPECT_EQ(Decode(nullptr, 0), 0xAA);
    for (int i = 0; i < 5; ++i) EXPECT_EQ(Decode(nullptr, 0), 1);
  }
  munmap(page, 1 << 16);
}

TEST(DstDecoderPool, EndsWithFramesUnderWay) {
  const Bytes frame = FrameOf(1);
  Bytes output(kFrameSize);
  DstDecoderPool idle, refused, busy;
  EXPECT_EQ(idle.Start(2, 2822400), 0);
  EXPECT_EQ(refused.Start(7, 2822400), -1);
  EXPECT_EQ(busy.Start(2, 2822400), 0);
  busy.Decode(frame.data(), frame.size(), output.data());
}

}  // namespace
}  // namespace playcore
