#include <gmock/gmock.h>

#include "platform/base/strings.h"
#include "setupaid/testing/installer.h"
#include "setupaid/testing/surroundings.h"

namespace test {
namespace {

using testing::ElementsAre;
using testing::MatchesRegex;

TEST(SetupFrame, EveryExportPopsAllItsArgumentsWhenItFails) {
  if (RanInProcessNamespace()) return;
  const struct {
    std::vector<int> exports;
    size_t pops;
    Texts pushes;
  } cases[] = {
      {{3}, 2, {"458751"}},
      {{4, 7, 9, 10, 11, 12, 13, 14, 16, 17, 18, 19, 20, 30, 32, 34}, 1, {"0"}},
      {{5, 22, 23}, 1, {"0", ""}},
      {{6}, 2, {"196607", "-1"}},
      {{8}, 2, {"458751", "-1"}},
      {{15, 21, 24, 29, 31}, 2, {"0"}},
      {{25}, 2, {"1"}},
      {{26}, 3, {}},
      {{0}, 0, {}},
      {{27, 28}, 1, {}},
      {{33}, 0, {"0"}},
  };
  Installer installer;
  for (const auto& c : cases) {
    for (const int number : c.exports) {
      const std::string name = base::StringPrintf("k%02d", number);
      Texts arguments(c.pops);
      arguments.push_back("below");
      Texts expected = c.pushes;
      expected.insert(expected.begin(), "below");
      EXPECT_EQ(installer.Call(name.c_str(), arguments), expected) << name;
      EXPECT_EQ(installer.Call(name.c_str()), c.pushes) << name << " on an empty stack";
    }
  }
}

TEST(SetupFrame, KnowsTheStackFromTheFirstStartUpUntilTheUnload) {
  Installer installer(10);
  installer.Call("k00");
  EXPECT_EQ(installer.registrations(), 1);
  installer.Tell(1);
  EXPECT_THAT(installer.Call("k02"), ElementsAre("1", MatchesRegex("\\{[0-9A-F]{8}")));

  installer.Unload();
  EXPECT_EQ(installer.Call("k04", {"stays"}), Texts{"stays"});
  installer.Call("k00");
  EXPECT_EQ(installer.registrations(), 2);
  EXPECT_EQ(installer.Call("k04", {"goes"}), Texts{"0"});
}

TEST(SetupFrame, GivesNewGuidsAndTheAdapters) {
  Installer installer;
  const Texts guid = installer.Call("k02");
  EXPECT_THAT(guid,
              ElementsAre("1", MatchesRegex("\\{[0-9A-F]{8}(-[0-9A-F]{4}){4}[0-9A-F]{8}\\}")));
  EXPECT_NE(installer.Call("k02"), guid);
  EXPECT_THAT(installer.Call("k01"), ElementsAre("1", MatchesRegex("([0-9A-F]{2}[-,]?)*")));
}

}  // namespace
}  // namespace test
