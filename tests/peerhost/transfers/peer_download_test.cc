// A peer-download test in the hub, over the real core and with peers on loopback.

#include "common/data_folder.h"
#include "nettrans/testing/command_server.h"
#include "nettrans/testing/servers_file.h"
#include "nettrans/testing/text_bytes.h"
#include "peerhost/core/network_core.h"
#include "peerhost/p2p_test/p2p_download.h"
#include "peerhost/p2p_test/p2p_download_hub.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "tests/peerhost/transfers/transfer_tests.h"
#include "tests/support/servers/reserved_port.h"

namespace p2p_test {
namespace {

using nettrans_testing::CommandServer;
using transfer::HashOfTask;
using transfer::kHex;

std::vector<uint8_t> FromHex(std::string digits) {
  std::erase(digits, ' ');
  std::vector<uint8_t> bytes;
  EXPECT_TRUE(base::HexStringToBytes(digits, &bytes));
  return bytes;
}

std::vector<uint8_t> Checksum(const std::string& peer, const std::string& size,
                              const char* result = "00") {
  return FromHex("3300" + kHex + size + peer + "000000 00" + result + "02 B8E8");
}

std::vector<uint8_t> Block(const std::string& peer, const std::string& hash = kHex) {
  return FromHex("0600" + hash + peer + "000000 00 05000000 0004" + std::string(2048, 'A'));
}

TEST(PeerDownload, AsksAPeerThatHasTheFileAgainAfterEachBlock) {
  const base::ScopedNativeLibrary library(base::OwnModuleFolder().Append(L"nettrans.dll"));
  transfer::NetworkCore core;
  ASSERT_TRUE(transfer::CreateNetworkCore(library, &core));
  nettrans_testing::WriteServersFile(GetDataFolder(), nettrans_testing::ServiceLists());
  zenmo_network::NetworkConfig config;
  config.workDir = GetDataFolder().value();
  config.port = test::ReservedPort().number();
  config.userID = 1001;
  core.network->SetConfig(config);
  core.network->Start();
  while (!core.network->IsStarted()) std::this_thread::sleep_for(std::chrono::milliseconds(2));

  const auto hub = std::make_shared<P2PDownloadHub>();
  hub->RegisterCallbacks(core.network);
  const auto download =
      std::make_shared<P2PDownload>(HashOfTask(1), 2, core.network, new base::CancellationFlag);
  hub->Add(download);
  CommandServer peer;
  const uint32_t loopback = peer.address().ip;
  for (uint32_t id : {1, 2, 3}) download->AddPeer(id, loopback, peer.port());
  const auto send = [&](const std::vector<uint8_t>& message) {
    const auto type = core.network->GetTransmissionType(message[0], message.size());
    peer.Send(type, {loopback, static_cast<uint16_t>(core.network->GetLocalPort())}, 0, message);
  };

  send(Checksum("01", "E8030000"));
  std::string request = "3400" + kHex + "E9030000 00 10";
  for (char block : std::string("0123456789ABCDEF")) request += std::string("0") + block + "000000";
  EXPECT_EQ(peer.WaitForRequests(1)[0].payload, FromHex(request));

  send(Checksum("02", "B0040000"));
  send(Checksum("03", "E8030000", "01"));
  send(Block("04"));
  send(Block("01", std::string(32, '0')));
  send(FromHex("2B01" + kHex + std::string(22, '0') + "9000 0100 010000000000000000000002"));
  for (int i = 0; i < 3; ++i) send(Block("01"));
  peer.WaitForRequests(4);
  download->Stop();
  core.network->Stop();
  EXPECT_EQ(peer.WaitForRequests(4).size(), 4u);
  EXPECT_EQ(download->received_bytes(), 3072);
  EXPECT_EQ(download->owners().size(), 1u);
  EXPECT_EQ(download->peer(1).state, PeerDownload::kBlocksRequested);
  EXPECT_EQ(download->peer(1).file_name, L"歌");
  EXPECT_EQ(download->peer(2).state, PeerDownload::kFailed);
  EXPECT_EQ(download->peer(3).state, PeerDownload::kFailed);
}

TEST(PeerDownload, KeepsTheOwnersOfItsProviderThatStandWhole) {
  const std::string head = "2B01" + kHex + std::string(22, '0');
  const auto owner = [](const std::string& id, const char* provider) {
    return id + std::string(20, '0') + provider;
  };
  const std::string three =
      "0300" + owner("01", "00") + owner("02", "05") + owner("03", "00") + "07";
  const struct {
    const char* what;
    std::string message;
    std::vector<uint32_t> owners;
    bool more;
    bool cancelled = false;
  } cases[] = {
      {"two of three", head + "9000" + three, {1, 3}, true},
      {"another tag", head + "9100" + three, {}, false},
      {"a count that claims too much", head + "9000 FFFF" + owner("01", "00") + "02", {1}, false},
      {"cut short", "2B01", {}, false},
      {"cancelled", head + "9000" + three, {}, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const scoped_refptr<base::CancellationFlag> cancellation = new base::CancellationFlag;
    if (c.cancelled) cancellation->Cancel();
    P2PDownload download(HashOfTask(1), 0, nullptr, cancellation);
    download.ReceiveSeafileWrapper(FromHex(c.message));
    download.Stop();
    download.ReceiveSeafileWrapper(FromHex(c.message));
    std::vector<uint32_t> owners;
    for (const OwnerRecord& kept : download.owners()) owners.push_back(kept.first);
    EXPECT_EQ(owners, c.owners);
    EXPECT_EQ(download.more_owners(), c.more);
  }
}

TEST(PeerDownloadHub, MayGoWhileTheCoreIsAboutToCallIt) {
  struct Network : zenmo_network::SilentNetwork {
    void AddReceiver(int32_t id, zenmo_network::CommandReceiverFn fn, void* context) override {
      receivers[id] = {fn, context};
    }
    void RemoveReceiver(int32_t id, zenmo_network::CommandReceiverFn fn, void* context) override {
      removed += receivers[id] == std::pair(fn, context);
    }
    std::map<int32_t, std::pair<zenmo_network::CommandReceiverFn, void*>> receivers;
    int removed = 0;
  };
  const auto network = zenmo::Make<Network>();
  std::shared_ptr<P2PDownloadHub>(new P2PDownloadHub)->RegisterCallbacks(network);
  EXPECT_EQ(network->removed, 3);
  zenmo_network::RecvPackage message;
  message.buffer = Block("01");
  for (const auto& [id, receiver] : network->receivers) receiver.first(receiver.second, message);
}

}  // namespace
}  // namespace p2p_test
