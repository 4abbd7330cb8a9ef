/*
 * Checks that a probe returns the right bytes out of order, for a stored and for a solid entry,
 * and that its budget holds.
 */
#include "playcore/sources/archive/streams/entry_probe.h"

#include <gtest/gtest.h>

#include "playcore/sources/archive/extractors/rar_extractor.h"
#include "playcore/sources/archive/testing/sample_archives.h"

namespace playcore {
namespace {

using namespace test;

TEST(EntryProbe, GoesBackAndForthWithinItsBudget) {
  const std::string song = Noise(300'000);
  for (const RarKind kind : {RarKind::kStored, RarKind::kSolid}) {
    SCOPED_TRACE(static_cast<int>(kind));
    Rar_Extractor extractor;
    ASSERT_FALSE(extractor.SetPath(RarFile("a.rar", kind, {{"a.wav", song}})));
    // Enough to unpack all 300,000 bytes once and go back within them, but not to unpack them
    // twice.
    int64_t budget = 500'000;
    const auto probe = zenmo::Make<EntryProbe>(&extractor, &budget);
    const auto expect_piece = [&](int64_t position) {
      std::string piece(100, 0);
      EXPECT_EQ(probe->Seek(position), S_OK);
      EXPECT_EQ(probe->Read(piece.data(), 100, nullptr), S_OK);
      EXPECT_TRUE(piece == song.substr(position, 100)) << position;
    };
    for (const int64_t position : {0, 299'900, 100'000}) expect_piece(position);
    EXPECT_EQ(probe->Seek(300'001), E_FAIL);
    expect_piece(100'100);
    budget = 1000;
    expect_piece(100'200);  // has been read ahead
    char byte;
    probe->Seek(200'000);
    // One byte is asked for, but the stream reads ahead by more than the 1000 that are left. The
    // refused read must leave the budget as it was.
    EXPECT_EQ(probe->Read(&byte, 1, nullptr), E_FAIL);
    EXPECT_EQ(budget, 1000);
  }
}

}  // namespace
}  // namespace playcore
