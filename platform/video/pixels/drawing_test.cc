/*
 * Tests letterboxing, the sizes and order of planes, and painting, which is read back pixel by
 * pixel from a test window.
 */
#include "platform/video/pixels/drawing.h"

#include <gtest/gtest.h>

#include "platform/shared/testing/test_window.h"

namespace video {
namespace {

TEST(Letterbox, FitsTheAspectRatio) {
  EXPECT_EQ(ComputeLetterboxRect({0, 0, 1000, 500}, 4, 3), (RECT{167, 0, 833, 500}));
  EXPECT_EQ(ComputeLetterboxRect({0, 0, 400, 500}, 16, 9), (RECT{0, 137, 400, 362}));
  // The same 4:3 ratio in large numbers: 500 * 2,000,000,000 needs more than 32 bits.
  EXPECT_EQ(ComputeLetterboxRect({0, 0, 1000, 500}, 2'000'000'000, 1'500'000'000),
            (RECT{167, 0, 833, 500}));
}

TEST(PictureLayout, RoundsPlanesUp) {
  EXPECT_EQ((PictureLayout{PixelFormat::kNv12, 641, 481}.Bytes()), 642 * 482 * 3 / 2);
  // Only the width is rounded here: 4 pixels of 2 bytes in each of 3 rows.
  EXPECT_EQ((PictureLayout{PixelFormat::kYuy2, 3, 3}.Bytes()), 24);
  uint8_t block[24];
  const Picture yv12 = PictureLayout{PixelFormat::kYv12, 4, 4}.In(block);
  EXPECT_EQ(yv12.planes[2], block + 16);
  EXPECT_EQ(yv12.planes[1], block + 20);
}

TEST(PicturePainter, FillsItsPlaceAndNothingBesideIt) {
  // One place inside the window, one over its top left corner, one past its right and bottom
  // edges, and one that fills it.
  const RECT places[] = {{3, 5, 40, 22}, {-20, -7, 13, 9}, {50, 50, 300, 70}, {0, 0, 64, 64}};
  for (const PixelFormat format :
       {PixelFormat::kNv12, PixelFormat::kYv12, PixelFormat::kYuy2, PixelFormat::kRgb32}) {
    PictureBuffer white, source;
    ASSERT_TRUE(white.Allocate({PixelFormat::kRgb32, 16, 16}) && source.Allocate({format, 37, 17}));
    FillPixels(white.picture(), 0xFFFFFF);
    ASSERT_TRUE(PictureScaler().Convert(white.picture(), source.picture()));
    for (const RECT& place : places) {
      test::TestWindow window(64, 64);
      ASSERT_TRUE(PicturePainter().Draw(source.picture(), window.handle(), place));
      const test::Picture shown = test::ReadPicture(window.handle());
      int wrong = 0;
      for (int i = 0; i < 64 * 64; ++i) {
        // The upper four bits of each channel are compared, which leaves room for rounding on the
        // way through YUV.
        wrong += (shown.pixels[i] & 0xF0F0F0) != (Contains(place, i % 64, i / 64) ? 0xF0F0F0u : 0);
      }
      EXPECT_EQ(wrong, 0) << static_cast<int>(format) << " at " << place.left;
    }
  }
}

}  // namespace
}  // namespace video
