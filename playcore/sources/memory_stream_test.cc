/*
 * Checks how MemoryStream behaves at its edges: a short read at the end, failure past it, and a
 * negative position.
 */
#include "playcore/sources/memory_stream.h"

#include <gtest/gtest.h>

namespace playcore {
namespace {

TEST(MemoryStream, ReadsUpToItsEnd) {
  auto stream = zenmo::Make<MemoryStream>("0123456789", 10);
  // One byte more than is asked for, so that the zero fill ends the string for EXPECT_STREQ.
  char buffer[101] = {};
  uint32_t read = 0;
  // Starts as the wrong answer, so that IsEOF must write it.
  bool eof = true;
  EXPECT_EQ(stream->IsEOF(&eof), S_OK);
  EXPECT_FALSE(eof);
  EXPECT_EQ(stream->Seek(8), S_OK);
  EXPECT_EQ(stream->Abort(), S_OK);  // memory never waits
  EXPECT_EQ(stream->Read(buffer, 100, &read), S_OK);
  EXPECT_EQ(read, 2u);
  EXPECT_STREQ(buffer, "89");
  EXPECT_EQ(stream->IsEOF(&eof), S_OK);
  EXPECT_TRUE(eof);
  EXPECT_EQ(stream->Read(buffer, 100, &read), E_FAIL);
  EXPECT_EQ(read, 2u);
}

TEST(MemoryStream, ANegativePositionFailsUntilTheNextSeek) {
  auto stream = zenmo::Make<MemoryStream>("abc", 3);
  char byte = 0;
  uint32_t read = 0;
  int64_t position = 0;
  EXPECT_EQ(stream->Seek(-1), E_FAIL);
  EXPECT_EQ(stream->GetPosition(&position), S_OK);
  EXPECT_EQ(position, -1);
  EXPECT_EQ(stream->Read(&byte, 1, &read), E_FAIL);
  EXPECT_EQ(stream->Seek(0), S_OK);
  EXPECT_EQ(stream->Read(&byte, 1, &read), S_OK);
  EXPECT_EQ(byte, 'a');
}

}  // namespace
}  // namespace playcore
