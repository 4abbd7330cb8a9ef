#include "playcore/sources/protocols/transport/socks5_tunnel.h"

#include "common/socks5_login.h"

namespace playcore {
namespace {

constexpr int kDefaultPort = 1080;

enum AddressType : uint8_t { kIpv4 = 1, kName = 3, kIpv6 = 4 };

class Channel final : public zenmo::Socks5Channel {
 public:
  explicit Channel(Connection* connection) : connection_(connection) {}

  bool Send(std::string_view bytes) override { return connection_->Send(bytes); }
  bool Receive(void* buffer, size_t size) override {
    return connection_->ReadExact(buffer, static_cast<int>(size)) == static_cast<int>(size);
  }

 private:
  Connection* const connection_;
};

// With its port. It ends the proxy's answer, and is of no use to us.
bool SkipBoundAddress(Channel* proxy, uint8_t type) {
  uint8_t bytes[255 + 2];
  switch (type) {
    case kIpv4: return proxy->Receive(bytes, 4 + 2);
    case kName: return proxy->Receive(bytes, 1) && proxy->Receive(bytes, bytes[0] + 2);
    case kIpv6: return proxy->Receive(bytes, 16 + 2);
    default: return true;
  }
}

bool RequestConnection(Channel* proxy, const std::string& host, int port) {
  const auto name = zenmo::Socks5Text(host);
  if (!name || port <= 0 || port > UINT16_MAX) return false;
  const std::string request =
      std::string{5, 1, 0, kName} + *name + static_cast<char>(port >> 8) + static_cast<char>(port);
  uint8_t answer[4];
  return proxy->Send(request) && proxy->Receive(answer, sizeof(answer)) && answer[0] == 5 &&
         answer[1] == 0 && SkipBoundAddress(proxy, answer[3]);
}

}  // namespace

bool ConnectViaSocks5(Connection* connection, const std::string& host, int port,
                      const ParsedUrl& proxy) {
  Channel channel(connection);
  const zenmo::Socks5Login login{proxy.user.value_or(""), proxy.password.value_or("")};
  const bool connected = connection->ConnectToHost(proxy.host, proxy.PortOr(kDefaultPort)) &&
                         zenmo::LogInToSocks5(&channel, login) &&
                         RequestConnection(&channel, host, port);
  if (!connected) connection->Reset();
  return connected;
}

}  // namespace playcore
