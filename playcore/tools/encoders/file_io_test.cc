/*
 * Checks FileIO on a string stream in place of a file: where seeks lead, and that a failure lasts.
 */
#include "playcore/tools/encoders/file_io.h"

#include <gtest/gtest.h>

#include <sstream>

namespace playcore {
namespace {

TEST(FileIO, WritesWhereASeekGoes) {
  std::stringstream file;
  auto io = zenmo::Make<FileIO>(&file);
  EXPECT_EQ(io->Write("0123456789", 10), 0);
  int64_t position = -1;
  EXPECT_EQ(io->Seek(0, 2, &position), 0);
  EXPECT_EQ(position, 10);
  // Four back from the end at 10 gives 6, where "xy" later replaces the 6 and the 7.
  io->Seek(-4, 1, &position);
  EXPECT_EQ(position, 6);
  io->Seek(3, 9, &position);  // no such origin
  EXPECT_EQ(position, 6);
  EXPECT_EQ(io->Write("xy", 2), 0);
  EXPECT_EQ(file.str(), "012345xy89");
}

TEST(FileIO, FailsOnceAndForAll) {
  std::stringstream file("12345");
  auto io = zenmo::Make<FileIO>(&file);
  char bytes[10];
  // Exactly the five bytes there are, so the stream hasn't met its end yet; the next read does,
  // and its error bits make the write fail too.
  EXPECT_EQ(io->Read(bytes, 5), 0);
  EXPECT_EQ(io->Read(bytes, 1), -1);
  EXPECT_EQ(io->Write("1", 1), -1);
}

}  // namespace
}  // namespace playcore
