// The four libraries and the transfer service, joined as only a host joins them.
#include <gtest/gtest.h>

#include "platform/base/native_library.h"
#include "tests/whole_system/whole_run.h"

namespace {

TEST(OneHost, PlaysWithEffectsGetsLyricsFetchesAndLeavesNothingBehind) {
  test::ExpectThatAllWorkTogether(base::OwnModuleFolder().AsUTF8());
}

}  // namespace
