// The objects that the library hands out, and how they are configured.
#include <gmock/gmock.h>

#include <future>

#include "nettrans/include/curl_functions.h"
#include "nettrans/testing/socks5_proxy.h"
#include "platform/base/files.h"
#include "tests/nettrans/network_host.h"

namespace nettrans_testing {
namespace {

using zenmo::NetworkError;
using zenmo_network::TProxy;

TEST(NetworkObject, TakesOverTheParametersThatWereSetBefore) {
  auto* create = NETTRANS_EXPORT(CreateIParamsInit);
  EXPECT_EQ(create(nullptr), E_POINTER);
  scoped_refptr<IParamsInit> params;
  ASSERT_EQ(create(params.Receive()), S_OK);
  EXPECT_EQ(params->SetMachineId(nullptr), E_POINTER);
  EXPECT_EQ(params->SetMachineId("0123456789abcdef0123456789abcdef"), S_OK);

  scoped_refptr<INetwork> before = CreateNetwork();
  params->SetClientVersion(1010);
  EXPECT_EQ(before->GetClientVersion(), 0);
  EXPECT_EQ(CreateNetwork()->GetClientVersion(), 1010);
  params->SetClientVersion(0);
}

TEST(NetworkObject, RefusesAPortOutOfRangeButTakesTheRest) {
  scoped_refptr<INetwork> network = CreateNetwork();
  zenmo_network::NetworkConfig config;
  config.workDir = WorkFolder("config").value();
  config.userID = 5;
  config.clientVersion = 77;
  config.port = 0;
  config.flashResponse = L"an answer without a request";
  EXPECT_FALSE(network->SetConfig(config));
  EXPECT_EQ(network->GetUserID(), 5u);
  EXPECT_EQ(network->GetClientVersion(), 77);

  config.port = 8123;
  EXPECT_TRUE(network->SetConfig(config));
  zenmo_network::NetworkConfig read;
  network->GetConfig(&read);
  EXPECT_EQ(read.port, 8123);
  EXPECT_EQ(read.flashRequest, L"<policy-file-request/>");
  EXPECT_NE(read.flashResponse, config.flashResponse);
}

TEST(NetworkObject, SumsUpTextAsServersDo) {
  scoped_refptr<INetwork> network = CreateNetwork();
  EXPECT_EQ(network->StringChecksum(L"Ab-c d"), 'a' + 'b' + 'c' + 'd');
  EXPECT_EQ(network->StringChecksum(L"\u4E2D"), 0xD6 + 0xD0);
  EXPECT_EQ(network->ByteChecksum("\xFF\x02", 2), 257);
}

TEST(NetworkObject, TellsHowACommandTravels) {
  scoped_refptr<INetwork> network = CreateNetwork();
  const struct {
    int32_t command;
    int32_t type;
    int32_t type_with_override;
    int32_t command_class;
  } cases[] = {{60, 3, 3, 1}, {73, 3, 3, 0}, {96, 4, 0, 1}, {0x70000005, 5, 5, 5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.command);
    EXPECT_EQ(network->GetCommandClass(c.command), c.command_class);
    EXPECT_EQ(network->SetTransmissionOverride(1), 1);
    EXPECT_EQ(network->GetTransmissionType(c.command, 10), c.type_with_override);
    network->SetTransmissionOverride(0);
    EXPECT_EQ(network->GetTransmissionType(c.command, 10), c.type);
  }
}

TEST(NetworkObject, ResolvesANameBeforeItIsStarted) {
  std::promise<uint32_t> answer;
  scoped_refptr<INetwork> network = CreateNetwork();
  EXPECT_EQ(network->ResolveHost("localhost", [&](uint32_t ip) { answer.set_value(ip); }),
            NetworkError::kOk);
  EXPECT_EQ(zenmo::SockAddrToString(answer.get_future().get()), "127.0.0.1");
}

TEST(NetworkObject, MovesItsStartMarkWithEachMessage) {
  CommandServer server;
  NetworkHost host("start_mark", {});
  INetwork& network = *host.network;
  EXPECT_FALSE(network.IsStartTimeMarked());
  const base::TimeTicks before = base::TimeTicks::Now();
  network.MarkStartTime();
  EXPECT_TRUE(network.IsStartTimeMarked());
  const base::TimeTicks mark = network.GetStartTime();
  EXPECT_GE(mark, before);

  host.Start();
  server.Send(zenmo_network::detail::kWithCrc32,
              {server.address().ip, static_cast<uint16_t>(network.GetLocalPort())}, 0, {10, 0});
  WaitUntil([&] { return network.GetStartTime() > mark; });
}

TEST(NetworkObject, ReadsNoListsThatAnotherKeyClosed) {
  scoped_refptr<INetwork> network = CreateNetwork();
  zenmo_network::NetworkConfig config;
  const base::FilePath folder = WorkFolder("other_key");
  config.workDir = folder.value();
  const std::string text =
      R"({"data":[{"serverid":8,"list":[{"address":[{"host":"127.0.0.1","udp_port":"7000",)"
      R"("http_port":0,"https_port":0}]}]}],"url_host_map":[]})";
  WriteServersFile(folder, text, "another key, 16.");
  EXPECT_TRUE(network->SetConfig(config));
  EXPECT_EQ(network->GetServerCount(3), 0);
  WriteServersFile(folder, text);
  EXPECT_TRUE(network->SetConfig(config));
  EXPECT_EQ(network->GetServerCount(3), 1);
}

TEST(NetworkObject, LogsItsStartsWhereSomebodyPutALog) {
  const base::FilePath log = WorkFolder("logs").Append(L"network_log/communicateLog.txt");
  base::CreateDirectory(log.DirName());
  base::ReplaceFile(log, "older\r\n");
  {
    NetworkHost host("logs", {});
    host.Start();
  }
  std::string text;
  ASSERT_TRUE(base::ReadFileToString(log, &text));
  EXPECT_THAT(text, testing::MatchesRegex("older\r\nstart:.time:[0-9]+\r\nstop:.time:[0-9]+\r\n"));
}

TEST(NetworkObject, TellsWhetherAProxyWorks) {
  Socks5Proxy works({.user = "name", .password = "secret", .in_pieces = true});
  Socks5Proxy refuses({.result = 2});
  NetworkHost host("proxies", {});
  host.Start();
  auto test = [&](int32_t type, const Socks5Proxy& server, const wchar_t* password) {
    return host.network->TestProxy(
        TProxy{type, L"127.0.0.1", server.address().port, L"name", password, L""}, 3000);
  };
  EXPECT_EQ(test(1, works, L"secret"), 1);
  EXPECT_EQ(test(1, works, L"Secret"), -1);
  EXPECT_EQ(test(1, refuses, L""), -1);
  EXPECT_EQ(test(2, works, L""), -1);
  EXPECT_EQ(test(3, works, L""), 1);
  EXPECT_EQ(test(4, works, L""), -1);
}

TEST(NetworkObject, StoresAProxyThatItCallsUnchangedOrOutOfReach) {
  scoped_refptr<INetwork> network = CreateNetwork();
  const TProxy http{2, L"10.0.0.1", 8080, L"", L"", L""};
  EXPECT_TRUE(network->SetProxy(http));
  EXPECT_FALSE(network->SetProxy(http));
  const TProxy socks{1, L"10.0.0.1", 1080, L"", L"", L""};
  EXPECT_FALSE(network->SetProxy(socks));
  TProxy read;
  network->GetProxy(&read);
  EXPECT_EQ(read, socks);
}

TEST(NetworkObject, SendsThroughASocks5Proxy) {
  CommandServer server([](const CommandServer::Request& request) { return request.payload; });
  Socks5Proxy proxy({});
  NetworkHost host("through_proxy", OneService(8, {{server.item()}}));
  host.network->SetProxy({1, L"localhost", proxy.address().port, L"", L"", L""});
  host.Start();
  const base::TimeTicks end = base::TimeTicks::Now() + base::TimeDelta::FromSeconds(10);
  while (host.network->GetConnectType() != 2 && base::TimeTicks::Now() < end) {
    std::this_thread::yield();
  }
  char reply[10];
  int32_t length = 10;
  EXPECT_EQ(host.network->SendCommandAndWait(0, 3, "abcde", 5, reply, &length, 6000),
            NetworkError::kOk);
  EXPECT_EQ(std::string(reply, length), "abcde");
  EXPECT_EQ(proxy.relayed(), 2);
}

TEST(NetworkObject, StartsAgainAfterAStopWasOnlyRequested) {
  CommandServer server([](const CommandServer::Request& request) { return request.payload; });
  NetworkHost host("requested", OneService(8, {{server.item()}}));
  host.Start();
  host.network->RequestStop();
  host.Start();
  char reply[10];
  int32_t length = 10;
  EXPECT_EQ(host.network->SendCommandAndWait(0, 3, "abcde", 5, reply, &length, 6000),
            NetworkError::kOk);
}

TEST(NetworkObject, StopsWhileItsProxyKeepsItWaiting) {
  Socks5Proxy proxy({.silent = true});
  NetworkHost host("silent_proxy", {});
  host.network->SetProxy({1, L"127.0.0.1", proxy.address().port, L"", L"", L""});
  host.Start();
  const base::TimeTicks begun = base::TimeTicks::Now();
  host.network->Stop();
  EXPECT_LT((base::TimeTicks::Now() - begun).InSecondsF(), 2.5) << "it would wait for 3 s";
}

TEST(CurlExports, CarryATransfer) {
  ASSERT_EQ(NETTRANS_EXPORT(CurlGlobalInit)(CURL_GLOBAL_ALL), CURLE_OK);
  CURL* handle = NETTRANS_EXPORT(CurlEasyInit)();
  ASSERT_NE(handle, nullptr);
  std::string file = "file://" + WorkFolder("curl.txt").AsUTF8();
  base::ReplaceFile(WorkFolder("curl.txt"), "twelve bytes");
  std::string got;
  auto write = +[](char* data, size_t size, size_t count, void* out) {
    static_cast<std::string*>(out)->append(data, size * count);
    return size * count;
  };
  NETTRANS_EXPORT(CurlEasySetOpt)(handle, CURLOPT_WRITEDATA, reinterpret_cast<intptr_t>(&got));
  auto* set_text = NETTRANS_EXPORT(CurlEasySetOptWithString);
  set_text(handle, CURLOPT_URL, reinterpret_cast<intptr_t>(file.c_str()));
  auto* set_callback = NETTRANS_EXPORT(CurlEasySetWriteCallback);
  set_callback(handle, CURLOPT_WRITEFUNCTION, reinterpret_cast<intptr_t>(write));
  NETTRANS_EXPORT(CurlEasySetOptWithNumber)(handle, CURLOPT_RESUME_FROM, 7);
  EXPECT_EQ(NETTRANS_EXPORT(CurlEasyPerform)(handle), CURLE_OK);
  EXPECT_EQ(got, "bytes");

  long status[2] = {-1, -1};
  NETTRANS_EXPORT(CurlEasyGetInfoL)(handle, CURLINFO_RESPONSE_CODE, status);
  EXPECT_THAT(status, testing::ElementsAre(0, -1));
  double seconds = -1;
  NETTRANS_EXPORT(CurlEasyGetInfoD)(handle, CURLINFO_TOTAL_TIME, &seconds);
  EXPECT_GE(seconds, 0);
  NETTRANS_EXPORT(CurlEasyCleanup)(handle);
  NETTRANS_EXPORT(CurlGlobalCleanup)();
}

TEST(CurlExports, EscapeAndUnescape) {
  char* escaped = NETTRANS_EXPORT(CurlEscape)("a b&c", 4);
  char* plain = NETTRANS_EXPORT(CurlUnescape)(escaped, 0);
  EXPECT_STREQ(escaped, "a%20b%26");
  EXPECT_STREQ(plain, "a b&");
  for (char* text : {escaped, plain}) NETTRANS_EXPORT(CurlFree)(text);
}

}  // namespace
}  // namespace nettrans_testing
