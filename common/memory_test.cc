#include <gmock/gmock.h>

#include <array>

#include "common/memory_reader.h"
#include "common/memory_writer.h"

namespace zenmo {
namespace {

using testing::Each;
using testing::ElementsAre;

TEST(MemoryReader, GivesZerosBehindTheEnd) {
  const uint8_t data[] = {1, 2, 3, 4};
  MemoryReader reader(data, sizeof(data));
  reader.set_position(2);
  std::array<uint8_t, 4> out;
  out.fill(0xFF);
  EXPECT_EQ(reader.Read(out.data(), 4), 2u);
  EXPECT_THAT(out, ElementsAre(3, 4, 0, 0));
  EXPECT_EQ(reader.position(), 6u);
  out.fill(0xFF);
  EXPECT_EQ(reader.Read(out.data(), 4), 0u);
  EXPECT_THAT(out, Each(0));
}

TEST(MemoryWriter, StaysInItsBuffer) {
  const struct {
    const char* what;
    size_t position;
    size_t written, length, position_after;
    std::array<uint8_t, 8> buffer;
  } cases[] = {
      {"at the beginning", 0, 3, 3, 3, {7, 7, 7, 1, 1, 1, 1, 1}},
      {"behind a gap", 2, 3, 5, 5, {0, 0, 7, 7, 7, 1, 1, 1}},
      {"over the end", 4, 2, 6, 6, {0, 0, 0, 0, 7, 7, 1, 1}},
      {"at the end", 6, 0, 6, 6, {0, 0, 0, 0, 0, 0, 1, 1}},
      {"behind the end", 90, 0, 6, 90, {0, 0, 0, 0, 0, 0, 1, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::array<uint8_t, 8> buffer;
    buffer.fill(1);
    MemoryWriter writer(buffer.data(), 6);
    writer.set_position(c.position);
    EXPECT_EQ(writer.Write("\7\7\7", 3), c.written);
    EXPECT_EQ(writer.length(), c.length);
    EXPECT_EQ(writer.position(), c.position_after);
    EXPECT_EQ(buffer, c.buffer);
  }
}

}  // namespace
}  // namespace zenmo
