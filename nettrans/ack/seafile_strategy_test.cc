#include "nettrans/ack/seafile_strategy.h"

#include <gmock/gmock.h>

#include "nettrans/testing/servers_file.h"

namespace zenmo_network::detail {
namespace {

using nettrans_testing::OneService;

class SeafileStrategyTest : public testing::Test {
 protected:
  // The index and the hosts of its list.
  std::string Ask(int32_t command_id, uint32_t filter_id) {
    uint32_t index;
    SeafileStrategy::List list;
    int32_t timeout_ms;
    if (!strategy_.GetServersInfo(command_id, filter_id, &index, &list, &timeout_ms)) return "none";
    std::string text = std::to_string(index);
    for (const ServerEntry& server : list) text += ' ' + server.host;
    return text;
  }

  Servers servers_;
  SeafileStrategy strategy_{&servers_};
};

TEST_F(SeafileStrategyTest, FollowsTheListsAndTheCommand) {
  EXPECT_EQ(Ask(44, 0), "none");
  servers_.SetServiceLists(OneService(18, {{{"a"}, {"b"}, {"c"}, {"d"}, {"e"}}, {{"x"}, {"y"}}}));
  EXPECT_EQ(Ask(44, 4), "4 e x");

  ServiceLists lists = OneService(18, {{{"a"}, {"b"}, {"c"}}});
  lists.merge(OneService(8, {{{"other"}}}));
  servers_.SetServiceLists(lists);
  EXPECT_EQ(Ask(44, 4), "1 b");
  EXPECT_EQ(Ask(3, 4), "0 other");
  EXPECT_EQ(Ask(1, 4), "none");
  EXPECT_EQ(Ask(44, 4), "1 b");
}

TEST_F(SeafileStrategyTest, KeepsTheOrderThatACallerGaveAList) {
  const ServiceLists lists =
      OneService(18, {{{"a", "", 70, 70}}, {{"b", "", 70, 80}}, {{"c", "", 70, 70}}});
  servers_.SetServiceLists(lists);
  ASSERT_EQ(Ask(44, 0), "0 a b c");
  EXPECT_FALSE(strategy_.RemoveServer(0, "b", 70)) << "only one of its ports";
  EXPECT_FALSE(strategy_.RemoveServer(1, "c", 70));

  const std::optional<ServerEntry> answered = strategy_.RemoveServer(0, "c", 70);
  ASSERT_TRUE(answered);
  SeafileStrategy::List list = strategy_.GetEntry(0);
  list.insert(list.begin(), *answered);
  strategy_.SetEntry(0, list);
  EXPECT_EQ(Ask(45, 0), "0 c a b") << "a command of the same service";

  servers_.SetServiceLists(lists);
  EXPECT_EQ(Ask(44, 0), "0 a b c");
}

TEST_F(SeafileStrategyTest, MakesOnlyTheListThatIsAskedFor) {
  std::vector<ServerGroup> groups(20'000, {{"backup"}});
  groups[0].assign(20'000, {"first"});
  servers_.SetServiceLists(OneService(18, groups));  // all lists would take 32 GB
  EXPECT_THAT(Ask(44, 19'999), testing::StartsWith("19999 first backup backup"));
}

}  // namespace
}  // namespace zenmo_network::detail
