#include <gmock/gmock.h>

#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/test_session.h"

namespace transfer {
namespace {

struct Network : zenmo_network::SilentNetwork {
  zenmo_network::ZNatType GetNatType() override { return zenmo_network::NT_RP; }
  uint32_t GetPeerIP() override { return 0xC800007F; }
  int32_t GetPeerPort() override { return 0x10001; }
  int32_t GetConnectType() override { return 4; }
  int32_t GetUdpUPnPPort() override { return 0x10002; }
  int32_t GetTcpUPnPPort() override { return 0x10003; }
  std::string GetUnansweredServers() override { return "[]\n"; }
  std::string GetServerInfos(int32_t filter, int32_t command) override {
    log.Add("infos", filter, command);
    return command == 0 ? "[" : R"([{"ip":3355443327,"port":8}])";
  }
  bool ResolveUrlHost(const std::string& host, uint16_t http_port, uint16_t https_port,
                      std::vector<zenmo_network::ServerEntry>* servers,
                      int32_t* update_interval) override {
    log.Add("map", host, http_port, https_port);
    if (host.empty()) return false;
    *servers = {{{"b", "bb", 9, 1, 2}}, {{"a", "aa", 9, 3, 4}}};
    *update_interval = 60;
    return true;
  }
  void SetCheckConnectivity(bool check) override { log.Add("check", check); }
  void WriteConnectivityFile() override { log.Add("write"); }

  CallLog log;
};

constexpr char kSerial[] = R"({"serialID":"5"})";

TEST(NetworkQueries, PassEachValueToItsKey) {
  const auto network = zenmo::Make<Network>();
  TestSession session({network});
  const std::string address = R"({"ip":-939523969,"port":1,"serialID":"5","type":74})";
  ExpectExchanges(
      session.host(), network->log,
      {
          {CC::kNatType, kSerial, {}, {R"({"natType":6,"serialID":"5","type":74})"}},
          {CC::kNatType, "{}", {}},
          {CC::kPublicAddress, kSerial, {}, {address}},
          {CC::kPublicPort, kSerial, {}, {address}},
          {CC::kConnectType, kSerial, {}, {R"({"connectType":4,"serialID":"5","type":74})"}},
          {CC::kUPnPPorts,
           kSerial,
           {},
           {R"({"serialID":"5","tcpUPnPPort":3,"type":74,"udpUPnPPort":2})"}},
          {CC::kBandwidth, kSerial, {}, {R"({"serialID":"5","type":74})"}},
          {CC::kUnansweredServers, kSerial, {}, {R"({"infos":[],"serialID":"5","type":74})"}},
          {TC::kServerInfos, kSerial, {"infos 0 0"}},  // its text is no JSON
          {CC::kQueryHostMap,
           R"({"serialID":"5","url_host":"h","http_port":80,"https_port":443})",
           {"map h 80 443"},
           {R"({"result":true,"serialID":"5","type":133,"update_duration":60,"url_host_map":[)"
            R"({"header_host":"bb","host":"b","http_port":1,"https_port":2},)"
            R"({"header_host":"aa","host":"a","http_port":3,"https_port":4}]})"}},
          {CC::kQueryHostMap,
           kSerial,
           {"map  0 0"},
           {R"({"result":false,"serialID":"5","type":133,"update_duration":0,"url_host_map":[]})"}},
          {CC::kQueryHostMap, R"({"url_host":"h"})", {}},
          {TC::kCheckConnectivity, R"({"checkConnectivity":true})", {"check 1"}},
          {TC::kCheckConnectivity, R"({"checkConnectivity":1})", {"check 0"}},
          {TC::kWriteConnectivityFile, "{}", {"write"}},
      });
}

TEST(NetworkQueries, ServerInfosAreAnsweredOnTheOtherKindOfMessage) {
  TestSession session({zenmo::Make<Network>()});
  session.host().Send(TC::kServerInfos, R"({"serialID":"5","filterID":1,"commandID":3})");
  EXPECT_EQ(session.host().Await(CC::kReply).text,
            R"({"infos":[{"ip":3355443327.0,"port":8}],"serialID":"5","type":74})");
}

TEST(NetworkQueries, TellTheFiguresOfTheBandwidthTestsWithoutACore) {
  TestSession session(
      {}, {.upload_bandwidth = [] { return 1000; }, .download_bandwidth = [] { return -1; }});
  session.host().Send(CC::kBandwidth, kSerial);
  EXPECT_EQ(session.host().Await(CC::kReply).text,
            R"({"downloadBandwidth":-1,"serialID":"5","type":74,"uploadBandwidth":1000})");
}

}  // namespace
}  // namespace transfer
