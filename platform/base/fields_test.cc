/*
 * Walks records that each start with their length. The second claims five bytes where two are
 * left, and the loop must still end.
 */
#include "platform/base/fields.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(FieldReader, LeavesNothingBehindAFieldThatIsNotAllThere) {
  LittleEndianReader records("\2ab\5cd");
  int count = 0;
  for (; !records.rest().empty() && count < 10; ++count) records.Bytes(records.VariableNumber());
  EXPECT_EQ(count, 2);
  EXPECT_FALSE(records.ok());
}

}  // namespace
}  // namespace base
