#include "tests/nettrans/neighbourhood/test_client.h"

#include <gtest/gtest.h>

#include "nettrans/ack/command_service_table.h"
#include "nettrans/network_impl.h"

namespace nettrans_testing {
namespace {

ServiceLists ListsOf(zenmo::SocketAddress server) {
  ServiceLists lists;
  if (server.port == 0) return lists;
  for (const int32_t command : {1, 41, 137}) {
    lists.merge(OneService(zenmo_network::detail::ServiceOfCommand(command),
                           {{{zenmo::SockAddrToString(server.ip), "", server.port}}}));
  }
  return lists;
}

}  // namespace

void Inbox::Receive(void* self, const zenmo_network::RecvPackage& message) {
  Inbox& inbox = *static_cast<Inbox*>(self);
  std::lock_guard hold(inbox.mutex_);
  inbox.messages_.push_back(
      {message.socket, ToHex(message.data(), message.length()), message.protocolVer});
}

std::vector<Endpoint::Datagram> Inbox::WaitFor(size_t count) {
  std::vector<Endpoint::Datagram> messages;
  WaitUntil([&] {
    std::lock_guard hold(mutex_);
    messages = messages_;
    return messages.size() >= count;
  });
  return messages;
}

void NatObserver::OnNatType(zenmo_network::ZNatType type) {
  if (then) then();
  EXPECT_EQ(result_.exchange(type), -1);
}

int NatObserver::WaitForResult() const {
  WaitUntil([this] { return has_result(); });
  return result_;
}

TestClient::TestClient(const Options& options)
    : host_("user" + std::to_string(options.user_id), ListsOf(options.server)) {
  host_.config.userID = static_cast<int32_t>(options.user_id);
  host_.config.clientVersion = 1010;
  host_.config.port = options.port;
  host_.network->SetConfig(host_.config);
  inside().set_times(options.times);
  host_.Start();
}

zenmo_network::detail::Neighbourhood& TestClient::inside() const {
  return host_.network->GetNetworkImpl()->neighbourhood();
}

zenmo::SocketAddress TestClient::on_loopback() const {
  return Address("127.0.0.1", host_.network->GetLocalPort());
}

void TestClient::Restart() {
  host_.network->Stop();
  host_.Start();
}

void TestClient::LogIn(int32_t nat_type, zenmo::SocketAddress seen_at) {
  host_.network->SetNatType(nat_type);
  host_.network->SetUserInfo({host_.network->GetUserID(), nat_type, seen_at.ip, seen_at.port});
}

Inbox& TestClient::Listen(int32_t word) {
  host_.network->AddReceiver(word, Inbox::Receive, &inboxes_[word]);
  return inboxes_[word];
}

void TestClient::WaitForEarlierMessages() {
  Inbox& markers = Listen(0xFFFE);
  const size_t before = markers.WaitFor(0).size();
  Endpoint().Send(on_loopback(), "FE FF");
  markers.WaitFor(before + 1);
}

}  // namespace nettrans_testing
