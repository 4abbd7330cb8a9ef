/*
 * Checks how Servers turns lists into ordered answers, and how ServersCache reads, saves and
 * overrides those lists. Lists get in either as structs set directly or as JSON that
 * WriteServersFile puts into a work folder for Init to load. Answers come out by command, with one
 * server of each group, or by host name. For host names, the results reported through
 * SetUrlHostResult reorder the answers until OnListsUpdated starts afresh.
 */
#include "nettrans/ack/servers.h"

#include <gmock/gmock.h>

#include <future>

#include "nettrans/ack/server_list_json.h"
#include "nettrans/testing/servers_file.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/path_service.h"

namespace zenmo_network::detail {
namespace {

using nettrans_testing::OneService;
using nettrans_testing::WriteServersFile;
using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> Hosts(const std::vector<ServerEntry>& servers) {
  std::vector<std::string> hosts;
  for (const ServerEntry& server : servers) hosts.push_back(server.host);
  return hosts;
}

// An empty work folder.
base::FilePath Folder(const char* name) {
  base::FilePath folder;
  base::PathService::Get(base::DIR_APP_DATA, &folder);
  folder = folder.Append(base::FilePath::FromUTF8(name));
  base::DeleteFile(folder, true);
  base::CreateDirectory(folder);
  return folder;
}

TEST(Servers, TakeOneServerOfEachGroup) {
  Servers servers;
  servers.SetServiceLists(OneService(8, {{{"a0"}, {"a1"}, {"a2"}}, {}, {{"b0"}, {"b1"}}}));
  // The number 4 picks index 4 % 3 = 1 in the first group and 4 % 2 = 0 in the last. The empty
  // group between them gives no server.
  EXPECT_THAT(Hosts(servers.GetServersForCommand(3, 4)), ElementsAre("a1", "b0"));
  // The empty group still counts as number 1, so b0 keeps the group number it has in the list.
  EXPECT_EQ(servers.GetServersForCommand(3, 4)[1].group, 2);
  // The size of the first and largest group, not the five servers in total.
  EXPECT_EQ(servers.GetServerCount(3), 3);

  servers.SetPreferredGroup(3, 2);
  // The preferred group's server is put in front of the usual answer, not moved there, so b0 comes
  // twice.
  EXPECT_THAT(Hosts(servers.GetServersForCommand(3, 4)), ElementsAre("b0", "a1", "b0"));
  servers.OnListsUpdated("", 600);
  EXPECT_THAT(Hosts(servers.GetServersForCommand(3, 4)), ElementsAre("a1", "b0"));

  // Command 1 uses service 2, which these lists lack. A command without servers gives an empty
  // answer and a count of 0, not an error.
  for (int32_t command : {-1, 0, 81, 181, 1}) {
    EXPECT_THAT(servers.GetServersForCommand(command, 0), IsEmpty());
    EXPECT_EQ(servers.GetServerCount(command), 0);
  }

  EXPECT_EQ(servers.GetGroupCount47(), 0);
  servers.SetServiceLists(OneService(47, {{{"a0"}, {"a1"}}, {{"b0"}}}));
  // Counts the groups here, not the three servers in them.
  EXPECT_EQ(servers.GetGroupCount47(), 2);
}

TEST(Servers, OfferWhatWorkedFirstAndWhatFailedLast) {
  Servers servers;
  servers.SetUrlHostMap({{"A", {"A", 1, {"B", "C"}}}});
  auto hosts = [&] { return Hosts(servers.ResolveUrlHost("A", 80, 0)); };
  EXPECT_THAT(hosts(), ElementsAre("A", "B", "C"));
  EXPECT_TRUE(servers.SetUrlHostResult({"A", "A", 0, 80, 0}, false));
  // A failed name goes to the end and the others keep their order.
  EXPECT_THAT(hosts(), ElementsAre("B", "C", "A"));
  EXPECT_TRUE(servers.SetUrlHostResult({"C", "C", 0, 80, 0}, true));
  // The name that worked last is offered first, and then again at the head of the full list, so
  // that it gets a second try before B.
  EXPECT_THAT(hosts(), ElementsAre("C", "C", "B", "A"));
  // The result is true although nothing changes: the second name, C, is a listed one. D below is
  // not, and gives false.
  EXPECT_TRUE(servers.SetUrlHostResult({"X", "C", 0, 80, 0}, false)) << "no such answer";
  EXPECT_THAT(hosts(), ElementsAre("C", "C", "B", "A"));
  EXPECT_TRUE(servers.SetUrlHostResult({"C", "C", 0, 80, 0}, false));
  // The failure takes away the extra C in front and moves the listed one to the end.
  EXPECT_THAT(hosts(), ElementsAre("B", "A", "C"));
  EXPECT_FALSE(servers.SetUrlHostResult({"D", "D", 0, 80, 0}, true));
  servers.OnListsUpdated("", 600);
  EXPECT_THAT(hosts(), ElementsAre("A", "B", "C"));
}

TEST(Servers, GiveAllWhoAskAtOnceTheWholeAnswer) {
  Servers servers;
  servers.SetUrlHostMap({{"A", {"A", 1, {"B", "C"}}}});
  auto hosts = [&] { return Hosts(servers.ResolveUrlHost("A", 80, 0)); };
  for (int i = 0; i < 200; ++i) {
    // Without this reset only the first round would work the answer out anew, and the other 199
    // would test nothing.
    servers.OnListsUpdated("", 600);
    // The future of std::async waits for its thread when destroyed, so a failing ASSERT can't
    // leave the thread using a dead Servers.
    auto other = std::async(std::launch::async, hosts);
    ASSERT_THAT(hosts(), ElementsAre("A", "B", "C"));
    ASSERT_THAT(other.get(), ElementsAre("A", "B", "C"));
  }
}

TEST(Servers, OfferPlannedAddressesBeforeTheHostAndGatewaysBehind) {
  ServiceLists lists = OneService(kDisasterRecoveryService, {{{"gate", "", 0, 80, 443}}});
  lists[kDisasterRecoveryService].domains = {{"host", "x"}};
  lists[kDomainPriorityService].domainPlans["host"] = {
      {{"p1", "host", 0, 80, 0}, {"p2", "host", 0, 80, 0}}, {{"backup", "host", 0, 80, 0}}};
  Servers servers;
  servers.SetServiceLists(lists);
  const std::vector<ServerEntry> answers = servers.ResolveUrlHost("host", 80, 0);
  // Of p1 and p2 only one is offered, and which one is open. The backup is a group of its own and
  // follows.
  EXPECT_THAT(Hosts(answers), ElementsAre(testing::AnyOf("p1", "p2"), "backup", "host", "gate"));
  // The gateway is where to connect, while the header still names the host that was asked for.
  EXPECT_EQ(answers[3].headerHost, "host");
  EXPECT_EQ(answers[3].httpsPort, 443);

  // The next server of the group moves up when the first one fails.
  const std::string other = answers[0].host == "p1" ? "p2" : "p1";
  servers.SetUrlHostResult(answers[0], false);
  // One failure puts the whole plan behind the host and its gateway. Within it, the other server
  // takes the place of the failed one.
  EXPECT_THAT(Hosts(servers.ResolveUrlHost("host", 80, 0)),
              ElementsAre("host", "gate", other, "backup"));
}

TEST(Servers, OfferNoNameThatWouldForgeHeaders) {
  Servers servers;
  servers.SetUrlHostMap({{"A", {"A", 1, {"B\r\nX: y", "C"}}}});
  // A line break in a name would end the Host header and make "X: y" a header of its own. Only
  // that name is dropped, and C stays.
  EXPECT_THAT(Hosts(servers.ResolveUrlHost("A", 80, 0)), ElementsAre("A", "C"));
}

TEST(ServersCache, IsTheseBytesWhenItIsEmpty) {
  const base::FilePath folder = Folder("empty_cache");
  WriteServersFile(folder, R"({"area":"0","data":[],"isp":"0","url_host_map":[]})"
                           "\n");
  std::string written;
  base::ReadFileToString(folder.Append(L"servers.bin"), &written);
  // Fixes the saved format byte by byte, so a change that makes existing files unreadable shows up
  // here. This compares the test's own writer; the cache is compared with it below.
  EXPECT_EQ(base::HexEncode(written.data(), written.size()),
            "B81F8DABA36F35DC099C846F612ED1906E4525C9AD42FE6D68C5E3DFDB2D810B"
            "1ED253C36BDB053B9AC263BEF41F34984C09FF9B39CA9BF96E5644DD5D8E8D15"
            "FCCB78741E7BE01739DE8F59ABF0E678");

  Servers servers;
  ServersCache cache(&servers);
  cache.Init(folder);
  // Without the deletion, the bytes read below could be those of WriteServersFile and not those
  // that Apply saves.
  base::DeleteFile(folder.Append(L"servers.bin"));
  EXPECT_TRUE(cache.Apply({.status = 1}));
  std::string saved;
  base::ReadFileToString(folder.Append(L"servers.bin"), &saved);
  EXPECT_EQ(saved, written);

  cache.Init(folder.Append(L"not there"));
  EXPECT_TRUE(cache.Apply({.status = 1})) << "lists count also where they can't be saved";
}

TEST(Servers, GivesDirectAnswersThePortsOfEachUrl) {
  Servers servers;
  servers.SetUrlHostMap({{"A", {"A", 1, {"B"}}}});
  const auto answer = [](const char* host, uint16_t http_port, uint16_t https_port) {
    return ServerEntry{{host, host, 0, http_port, https_port}};
  };
  // Leaves an answer for port 8080 behind, which the next call must not hand out again.
  servers.ResolveUrlHost("A", 8080, 0);
  EXPECT_THAT(servers.ResolveUrlHost("A", 9090, 0),
              ElementsAre(answer("A", 9090, 0), answer("B", 9090, 0)));
  servers.SetUrlHostResult(answer("B", 9090, 0), true);
  // The success was reported with port 9090 but counts for the name B, whatever the ports. Each
  // answer carries the ports of the present call.
  EXPECT_THAT(servers.ResolveUrlHost("A", 0, 444),
              ElementsAre(answer("B", 0, 444), answer("B", 0, 444), answer("A", 0, 444)));
  servers.SetUrlHostResult(answer("B", 0, 444), false);
  EXPECT_THAT(Hosts(servers.ResolveUrlHost("A", 80, 0)), ElementsAre("A", "B"));
}

// JSON in which "$" stands for a server.
std::string WithServers(std::string text) {
  // Ports come as text and as numbers, and both have to be read.
  const std::string server = R"({"host":"a","http_port":"81","https_port":0,"udp_port":"70"})";
  // The loop ends because the inserted server has no "$" itself.
  for (size_t at; (at = text.find('$')) != text.npos;) text.replace(at, 1, server);
  return text;
}

TEST(ServersCache, DropsNoMoreThanWhatIsMalformed) {
  // A bad server costs only itself, and a group whose address is no list costs that group. An
  // unreadable id or list costs the service. A group that merely has no address stays, empty, so
  // that later groups keep their numbers.
  const struct {
    const char* what;
    const char* data;
    std::vector<size_t> groups;  // the sizes of service 8's groups
    bool present;
  } cases[] = {
      {"whole", R"([{"serverid":8,"list":[{"address":[$,$]}]}])", {2}, true},
      {"an id in text", R"([{"serverid":"8","list":[]}])", {}, true},
      {"an id that is no number", R"([{"serverid":"8a","list":[]}])", {}, false},
      {"a server without a port",
       R"([{"serverid":8,"list":[{"address":[{"host":"a"},$]}]}])",
       {1},
       true},
      {"a group without servers keeps its place",
       R"([{"serverid":8,"list":[{},{"address":[$]}]}])",
       {0, 1},
       true},
      {"an address that is no list",
       R"([{"serverid":8,"list":[{"address":1},{"address":[$]}]}])",
       {1},
       true},
      {"a list that is none", R"([{"serverid":8,"list":1}])", {}, false},
      {"no list", R"([{"serverid":8}])", {}, true},
      {"an element that is no service", R"([7,{"serverid":8,"list":[]}])", {}, true},
      {"the later of two",
       R"([{"serverid":8},{"serverid":8,"list":[{"address":[$]}]}])",
       {1},
       true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto data = base::JSONReader::Read(WithServers(c.data));
    ASSERT_TRUE(data);
    ServiceLists lists;
    uint32_t interval = 600;
    EXPECT_TRUE(ParseAckJsonData(*data, &lists, &interval));
    // Has to come before lists[8] below, which would create the missing service.
    EXPECT_EQ(lists.contains(8), c.present);
    std::vector<size_t> sizes;
    for (const ServerGroup& group : lists[8].groups) sizes.push_back(group.size());
    EXPECT_EQ(sizes, c.groups);
  }
}

TEST(ServersCache, ReadsTheServicesThatHaveARoleOfTheirOwn) {
  const auto data = base::JSONReader::Read(WithServers(R"([
      {"serverid":10000,"duration":4000000000},
      {"serverid":999,"domains":[{"url":"u","url_alias":"v"}]},
      {"serverid":10002,"list":[
          {"domain":""},
          {"domain":"d","address":[$],"backup_address":[[],[$]]},
          {"domain":"d"},
          {"domain":"e","address":1},
          {"domain":"f"}]}])"));
  ServiceLists lists;
  uint32_t interval = 600;
  ASSERT_TRUE(ParseAckJsonData(*data, &lists, &interval));
  // More than an int32_t holds. The parser passes it on; whether a timer can use it is decided
  // later, by the cache.
  EXPECT_EQ(interval, 4000000000u);
  EXPECT_EQ(lists[999].duration, 4000000000u) << "the one in force";
  EXPECT_EQ(lists[999].domains[0].urlAlias, "v");
  // The third member is the UDP port, hence 70 before 81.
  const ServerItemInfo expected{"a", "", 70, 81, 0};
  EXPECT_THAT(
      lists[10002].domainPlans,
      ElementsAre(testing::Pair("d", ElementsAre(ElementsAre(expected), ElementsAre(expected)))));

  // And writes them so that they can be read again.
  ServiceLists again;
  ASSERT_TRUE(ParseAckJsonData(ServiceListsToJson(lists), &again, &interval));
  EXPECT_EQ(ServiceListsToJson(again), ServiceListsToJson(lists));

  EXPECT_FALSE(ParseAckJsonData(base::Value(1), &again, &interval));
  const auto broken = base::JSONReader::Read(R"([{"serverid":999,"domains":[{"url":"u"}]}])");
  lists.clear();
  ParseAckJsonData(*broken, &lists, &interval);
  // A domain without url_alias drops its whole service, whereas an empty alias is accepted.
  EXPECT_THAT(lists, IsEmpty());
}

TEST(ServersCache, LetsADeveloperReplaceLists) {
  const std::string lists = WithServers(R"("data":[{"serverid":8,"list":[{"address":[$,$]}]}])");
  // The cache holds one server and the override two, so the count tells which lists are in force.
  // The flag overrides says whether later replies are ignored: a file that can't be parsed does
  // that too, although the cached lists stay.
  const struct {
    const char* what;
    std::string text;
    bool overrides;
    int32_t servers;
  } cases[] = {
      {"whole", "{" + lists + "}", true, 2},
      {"debug off, but whole", "{\"debug\":0," + lists + "}", true, 2},
      {"with comments", "// mine\n{/* two */" + lists + "}", true, 2},
      {"no JSON", "{", true, 1},
      {"empty", "", true, 1},
      {"no lists", R"({"data":[]})", false, 1},
      {"no lists, debug on", R"({"debug":1})", true, 1},
      {"no lists, debug no number", R"({"debug":true})", false, 1},
      {"a host map that is none", R"({"url_host_map":"[",)" + lists + "}", true, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Emptied in each round, or a servers.bin.json from an earlier case would upset the check
    // below.
    const base::FilePath folder = Folder("override");
    WriteServersFile(folder, OneService(8, {{{"a"}}}));
    base::ReplaceFile(folder.Append(L"servers.ovr.json"), c.text);
    Servers servers;
    ServersCache cache(&servers);
    cache.Init(folder);
    EXPECT_EQ(servers.GetServerCount(3), c.servers);
    EXPECT_EQ(base::PathExists(folder.Append(L"servers.bin.json")), c.servers == 2);

    // The reply lists service 8 without servers, so the count falls to 0 unless an override holds.
    // Apply returns true even when it leaves the lists alone.
    EXPECT_TRUE(cache.Apply({.status = 1, .data = R"([{"serverid":8}])"}));
    EXPECT_EQ(servers.GetServerCount(3), c.overrides ? c.servers : 0);
  }
}

TEST(ServersCache, TakesAHostMapAsTextToo) {
  // The element without url_host is skipped. The quoted form has no version at all, and its hosts
  // count just the same.
  const char* const map = R"([{"host_key":"A","version":"3","url_hosts":[{"url_host":"B"},{}]}])";
  const char* const quoted = R"("[{\"host_key\":\"A\",\"url_hosts\":[{\"url_host\":\"B\"}]}]")";
  for (const char* text : {map, quoted}) {
    const base::FilePath folder = Folder("host_map");
    WriteServersFile(folder, std::string("{\"url_host_map\":") + text + ",\"data\":null}");
    Servers servers;
    servers.Init(folder);
    EXPECT_THAT(Hosts(servers.ResolveUrlHost("A", 80, 0)), ElementsAre("A", "B"));
  }
}

TEST(ServersCache, ListsHostsInAnyCase) {
  const base::FilePath folder = Folder("capitals");
  WriteServersFile(folder, WithServers(R"({
      "url_host_map":[{"host_key":"Song.Example","url_hosts":[{"url_host":"Other.Example"}]}],
      "data":[{"serverid":10002,"list":[{"domain":"Song.Example","address":[$]}]},
              {"serverid":999,"domains":[{"url":"Song.Example","url_alias":""}],
               "list":[{"address":[{"host":"gate","http_port":80,"https_port":0,"udp_port":0}]}]}]
      })"));
  Servers servers;
  servers.Init(folder);
  const GURL url("http://Song.Example/");
  const std::vector<ServerEntry> answers = servers.ResolveUrl(url, false);
  // GURL puts the host in small letters, and the lists have to match it all the same. The
  // alternative host keeps its capitals as listed.
  EXPECT_THAT(Hosts(answers), ElementsAre("a", "song.example", "Other.Example", "gate"));
  // Index 2 is left out because Other.Example is a host of its own and not another way to reach
  // this one.
  for (const int own : {0, 1, 3}) EXPECT_EQ(answers[own].headerHost, url.host());

  // As a URL's host comes back.
  EXPECT_TRUE(servers.SetUrlHostResult({"other.example", "other.example", 0, 80, 0}, false));
  EXPECT_THAT(Hosts(servers.ResolveUrl(url, false)),
              ElementsAre("a", "song.example", "gate", "Other.Example"));
}

TEST(Servers, GiveAHostABoundedNumberOfAnswers) {
  ServiceList recovery;
  UrlHostEntry entry;
  for (int i = 0; i < 500; ++i) {
    const std::string name = "name" + std::to_string(i);
    entry.urlHosts.push_back(name);
    recovery.domains.push_back({name, ""});
    // One group per gateway, since only one server of a group is offered.
    recovery.groups.push_back({{"gateway" + std::to_string(i)}});
  }
  Servers servers;
  servers.SetServiceLists({{kDisasterRecoveryService, recovery}});
  servers.SetUrlHostMap({{"host", entry}});
  // Unlimited, 500 names with 500 gateways each would give 250,000 answers. The wide bounds leave
  // the exact limit free to change.
  EXPECT_THAT(servers.ResolveUrlHost("host", 80, 443).size(),
              testing::AllOf(testing::Gt(100u), testing::Lt(1000u)));
}

}  // namespace
}  // namespace zenmo_network::detail
