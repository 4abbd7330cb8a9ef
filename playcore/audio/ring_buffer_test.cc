/*
 * Takes a ring of eight bytes from empty through a wrapped write to full and back, checking each
 * count and finally the order of the bytes.
 */
#include "playcore/audio/ring_buffer.h"

#include <gtest/gtest.h>

#include <string>

TEST(RingBuffer, TakesWhatFitsAndGivesWhatItHas) {
  zenmo::RingBuffer ring(8);
  char out[10];
  EXPECT_EQ(ring.Read(out, 10), 0);
  EXPECT_EQ(ring.Write("abcdef", 6), 6);
  EXPECT_EQ(ring.Read(out, 4), 4);
  EXPECT_EQ(ring.Write("ghijklmn", 8), 6);  // around the end
  EXPECT_EQ(ring.Used(), 8);
  EXPECT_EQ(ring.Write("x", 1), 0);
  EXPECT_EQ(ring.Read(out, 10), 8);
  EXPECT_EQ(std::string(out, 8), "efghijkl");
  EXPECT_EQ(ring.Used(), 0);
}
