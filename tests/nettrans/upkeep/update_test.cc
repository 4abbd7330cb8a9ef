// The server lists come from a configuration service on loopback.
#include <gmock/gmock.h>

#include <future>

#include "nettrans/testing/configuration_server.h"
#include "platform/base/md5.h"
#include "tests/nettrans/upkeep/own_process.h"
#include "tests/support/servers/nginx.h"

namespace nettrans_testing {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

CommandServer::Answer Says(char letter) {
  return [letter](const CommandServer::Request&) { return Bytes(2, letter); };
}

// The letter of the server that answers command 3, or 0.
char AskCommand3(INetwork* network) {
  // Zeroed, so that a command without a reply gives 0.
  char reply[2] = {};
  int32_t length = sizeof(reply);
  network->SendCommandAndWait(0, 3, "\3\0", 2, reply, &length, -1);
  return reply[0];
}

// Starts in a folder that the test hasn't prepared, and reaches the server that says "a".
void BecomeReadyIn(const std::string& folder, const std::string& configuration_host) {
  setenv("ZENMO_CONFIGURATION_HOST", configuration_host.c_str(), 1);
  setenv("ZENMO_APP_SECRET", std::string(32, 'a').c_str(), 1);
  scoped_refptr<IParamsInit> params;
  Find<decltype(CreateIParamsInit)>("CreateIParamsInit")(params.Receive());
  params->SetClientVersion(1010);
  params->SetMachineId("00112233445566778899AABBCCDDEEFF");

  // Outlives the network, whose callback points to it.
  Statuses statuses;
  const scoped_refptr<INetwork> network = CreateNetwork();
  statuses.ListenTo(network.get());
  network->SetConfig({base::FilePath::FromUTF8(folder).value(), 27000, 1001});
  network->Start();
  statuses.WaitFor(1);
  EXPECT_EQ(AskCommand3(network.get()), 'a');
  network->Stop();
  // Neither the command nor the stop may have told another status.
  EXPECT_THAT(statuses.WaitFor(1), ElementsAre(0));
}

TEST(ListUpdate, FillsAnEmptyFolderForThisProcessAndTheNext) {
  if (const auto argument = ChildArgument()) {
    // The host has no blank, so the first one ends it, and the folder may contain more.
    const size_t blank = argument->find(' ');
    return BecomeReadyIn(argument->substr(blank + 1), argument->substr(0, blank));
  }
  CommandServer server(Says('a'));
  ConfigurationServer service({OneService(8, {{server.item()}})});
  const std::string folder = WorkFolder("empty").AsUTF8();
  RunAsChild(service.host() + ' ' + folder);

  const std::vector<test::HttpRequest> requests = service.WaitForRequests(1);
  ASSERT_EQ(requests.size(), 1u);
  const test::HttpRequest& request = requests[0];
  EXPECT_THAT(request.head, StartsWith("POST / "));
  EXPECT_EQ(request.Header("Accept-Encoding"), "gzip,deflate");
  const std::string time = ParameterOf(request.body, "clienttime");
  EXPECT_NEAR(std::stoll(time), base::Time::Now().ToTimeT(), 120);
  // The mid comes from the first four bytes of the machine id, 00 11 22 33, read as the
  // little-endian number 0x33221100 = 857870592. The key is the MD5 of the appid, the secret set
  // in BecomeReadyIn, the version and the very time that was sent.
  EXPECT_THAT(request.body,
              StartsWith("&appid=5477&clientver=1010&mid=857870592&key=" +
                         base::MD5String("5477" + std::string(32, 'a') + "1010" + time)));

  // Nothing listens at this port, so the second child can only reach the server through what the
  // first one saved in the folder.
  const test::ReservedPort gone;
  RunAsChild("127.0.0.1:" + std::to_string(gone.number()) + ' ' + folder);
}

// The parameter chooses the URL request stack in place of the curl pool.
class ListUpdateByStack : public testing::TestWithParam<bool> {
 protected:
  // With a cache that names these candidates.
  void Start(const ServerGroup& candidates) {
    host_.emplace("updated", OneService(10000, {candidates}));
    host_->config.enableBaselibHttpLibrary = GetParam();
    network()->SetConfig(host_->config);
    host_->Start();
  }
  INetwork* network() const { return host_->network.get(); }
  // The cache names nothing for command 3, so a count of 1 proves that a reply has been taken
  // over.
  void WaitForLists() {
    WaitUntil([&] { return network()->GetServerCount(3) == 1; });
  }
  // The interval of 1 makes the core ask again soon, so that a test can publish a new reply and
  // see it fetched.
  static ListsReply Naming(const CommandServer& server) {
    return {WithInterval(1, OneService(8, {{server.item()}}))};
  }
  static zenmo_network::ServerItemInfo At(uint16_t port) { return {"127.0.0.1", "", 0, port, 0}; }

  // The servers come before the service, whose first reply needs their ports. The host is last and
  // so is destroyed first, while all of them still answer.
  CommandServer a_{Says('a'), CommandServer::kForget};
  CommandServer b_{Says('b'), CommandServer::kForget};
  ConfigurationServer service_{Naming(a_)};
  std::optional<NetworkHost> host_;
};

TEST_P(ListUpdateByStack, GoesFromCandidateToCandidateAndRemembersTheGoodOne) {
  test::ScriptedServer broken(test::HttpAnswer(500, ""));
  const test::ReservedPort dead;
  const test::Nginx nginx(
      {"gzip on; gzip_types *; location / { proxy_pass http://" + service_.host() + "; }"});
  // Makes sure that nginx really compresses, as otherwise the test would pass without the core
  // ever unpacking a reply.
  auto probe = test::TcpConnection::Connect(nginx.port());
  probe->Send(
      "GET / HTTP/1.1\r\nHost: h\r\nAccept-Encoding: gzip,deflate\r\nConnection: close\r\n\r\n");
  ASSERT_THAT(probe->ReadToEnd(), HasSubstr("Content-Encoding: gzip"));

  // The lists go on naming all three.
  const ServerGroup candidates = {At(broken.port()), At(dead.number()), At(nginx.port())};
  ListsReply reply = Naming(a_);
  reply.services[10000].groups = {candidates};
  service_.Publish(reply);
  Start(candidates);
  WaitForLists();
  EXPECT_EQ(AskCommand3(network()), 'a');
  const size_t failures = broken.WaitForRequests(1).size();
  // The probe was one of the three, so the core has asked here at least twice. The count at the
  // broken server must not have grown with the later request.
  nginx.WaitForRequests(3);
  EXPECT_EQ(broken.WaitForRequests(1).size(), failures);
  // The host is a member and would outlive the local servers.
  host_.reset();
}

TEST_P(ListUpdateByStack, ChangesTheListsUnderRunningCommandsAlsoAfterARestart) {
  Start({service_.item()});
  WaitForLists();
  // The first lists name a, so both rounds bring a change, and the second runs after a stop and a
  // new start.
  for (const char letter : {'b', 'a'}) {
    ListsReply reply = Naming(letter == 'a' ? a_ : b_);
    reply.time = 1700000000;
    service_.Publish(reply);
    const base::TimeTicks begun = base::TimeTicks::Now();
    WaitUntil([&] {
      const char answered = AskCommand3(network());
      // No command may fail while the lists are exchanged.
      EXPECT_NE(answered, 0);
      return answered == letter;
    });
    const double seconds = (base::TimeTicks::Now() - begun).InSecondsF();
    std::cout << "The new list took effect after " << seconds << " s\n";
    EXPECT_LT(seconds, 10);
    network()->Stop();
    host_->Start();
  }
  // The clock runs on from the time in the reply, so up to a minute after 1700000000 is accepted.
  EXPECT_NEAR(network()->GetServerTime(), 1700000030, 30);
}

TEST_P(ListUpdateByStack, KeepsListsAndCacheAgainstRepliesThatAreRejected) {
  Start({service_.item()});
  WaitForLists();
  const auto cache = [] {
    std::string bytes;
    base::ReadFileToString(WorkFolder("updated").Append(L"servers.bin"), &bytes);
    return bytes;
  };
  network()->Stop();  // the first reply is saved by then
  const std::string before = cache();

  ListsReply refusal = Naming(b_);
  refusal.status = 0;
  // The core sends the isp back in its next request, which shows that this reply has been read
  // although its lists are refused.
  refusal.isp = 7;
  service_.Publish({.garbage = "<html>"});
  host_->Start();
  // Asking for 0 requests gives those so far. With two more, the first garbage has been dealt with
  // before the second request goes out.
  service_.WaitForRequests(service_.WaitForRequests(0).size() + 2);
  service_.Publish(refusal);
  WaitUntil([&] { return ParameterOf(service_.WaitForRequests(1).back().body, "isp") == "7"; });
  EXPECT_EQ(AskCommand3(network()), 'a');
  EXPECT_EQ(cache(), before);
}

TEST_P(ListUpdateByStack, StopsWithoutWaitingForAReplyAndIgnoresItThen) {
  std::promise<void> stopped;
  // The reply is held back until the core has stopped, so a Stop that waited for it would never
  // return. It is then sent as a valid reply to this very request, and the count of 0 shows that
  // it was ignored.
  test::ScriptedServer slow(
      [&, wait = stopped.get_future().share()](const auto& request, auto& client) {
        wait.wait();
        client.Send(test::HttpAnswer(200, Naming(a_).For(request.body), "Connection: close\r\n"));
        client.ReadToEnd();
        return test::ScriptedServer::kClose;
      });
  Start({At(slow.port())});
  slow.WaitForRequests(1);
  network()->Stop();
  stopped.set_value();
  slow.WaitForEnds(1);
  EXPECT_EQ(network()->GetServerCount(3), 0);
}

INSTANTIATE_TEST_SUITE_P(, ListUpdateByStack, testing::Bool(),
                         [](const auto& info) { return info.param ? "UrlStack" : "CurlPool"; });

TEST(ServerLists, SpreadLookUpsOverTheSeafileServers) {
  NetworkHost host("seafile", OneService(18, {{{"a"}, {"b"}, {"c"}}}));
  uint32_t index = 99;
  std::vector<zenmo_network::ServerEntry> servers;
  int32_t timeout_ms = 0;
  // The filter picks the entry by its remainder: 3 % 3 = 0 leads back to the first server, hence
  // the second a in "abca".
  for (const uint32_t filter_id : {0, 1, 2, 3}) {
    ASSERT_TRUE(host.network->GetSeafileServers(44, filter_id, &index, &servers, &timeout_ms));
    EXPECT_EQ(index, filter_id % 3);
    ASSERT_EQ(servers.size(), 1u);
    EXPECT_EQ(servers[0].host, std::string(1, "abca"[filter_id]));
    EXPECT_EQ(timeout_ms, 2000);
  }
  host.config.FirstSeafileTimeoutMs = 700;
  host.network->SetConfig(host.config);
  host.network->GetSeafileServers(44, 0, &index, &servers, &timeout_ms);
  EXPECT_EQ(timeout_ms, 700);

  // A command without such servers is no failure and gives an empty list, but a null index is one.
  EXPECT_TRUE(host.network->GetSeafileServers(3, 0, &index, &servers, &timeout_ms));
  EXPECT_TRUE(servers.empty());
  EXPECT_FALSE(host.network->GetSeafileServers(44, 0, nullptr, &servers, &timeout_ms));
}

TEST(ServerLists, NameTheAddressesOfACommand) {
  NetworkHost host("infos", OneService(8, {{{"127.0.0.1", "", 1}, {"127.0.0.200", "", 2}},
                                           {{"name", "", 3}},
                                           {{"127.0.0.1", "", 4}}}));
  // The first argument picks within each group: 1 takes the second server of the first group, and
  // the group of one gives its only server. The group with a name is left out, as it has no
  // address. 3355443327 is 127 + 200 * 16777216, that is 127.0.0.200.
  EXPECT_EQ(host.network->GetServerInfos(1, 3),
            R"([{"ip":3355443327,"port":2},{"ip":16777343,"port":4}])"
            "\n");
  EXPECT_EQ(host.network->GetServerInfos(0, 1), "[]\n");
}

}  // namespace
}  // namespace nettrans_testing
