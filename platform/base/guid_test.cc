/*
 * Checks the form of the text, with its fixed version digit and four possible variant digits, and
 * that two differ.
 */
#include "platform/base/guid.h"

#include <gmock/gmock.h>

namespace base {
namespace {

TEST(GenerateGUID, MakesANewRandomUuidEachTime) {
  EXPECT_THAT(GenerateGUID(), testing::MatchesRegex("[0-9A-F]{8}-[0-9A-F]{4}-4[0-9A-F]{3}-"
                                                    "[89AB][0-9A-F]{3}-[0-9A-F]{12}"));
  EXPECT_NE(GenerateGUID(), GenerateGUID());
}

}  // namespace
}  // namespace base
