#include "tests/nettrans/neighbourhood/endpoint.h"

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <stdexcept>
#include <vector>

#include "nettrans/udp/datagram_frames.h"
#include "platform/base/numbers.h"

namespace nettrans_testing {
namespace {

constexpr int kLongestWaitMs = 30'000;

bool IsReadable(int socket, int wait_ms) {
  pollfd watch{socket, POLLIN};
  return poll(&watch, 1, wait_ms) == 1;
}

}  // namespace

std::string ToHex(const void* bytes, size_t size) {
  const std::string digits = base::HexEncode(bytes, size);
  std::string hex(size == 0 ? 0 : 3 * size - 1, ' ');
  for (size_t i = 0; i < size; ++i) digits.copy(&hex[3 * i], 2, 2 * i);
  return hex;
}

std::string FromHex(const std::string& hex) {
  std::string digits = hex;
  std::erase(digits, ' ');
  std::vector<uint8_t> bytes;
  if (!base::HexStringToBytes(digits, &bytes)) throw std::invalid_argument(hex);
  return {bytes.begin(), bytes.end()};
}

std::string ToHex(zenmo::SocketAddress address) {
  return ToHex(&address.ip, 4) + " " + ToHex(&address.port, 2);
}

zenmo::SocketAddress Address(const char* ip, int port) {
  return {zenmo::StringToSockAddr(ip), static_cast<uint16_t>(port)};
}

Endpoint::Endpoint(const char* ip, int port)
    : socket_(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)), address_(Address(ip, port)) {
  sockaddr_in own{AF_INET, htons(address_.port), {address_.ip}};
  socklen_t size = sizeof(own);
  if (bind(socket_.get(), reinterpret_cast<sockaddr*>(&own), size) != 0 ||
      getsockname(socket_.get(), reinterpret_cast<sockaddr*>(&own), &size) != 0) {
    throw std::runtime_error(std::string("no socket at ") + ip);
  }
  address_.port = ntohs(own.sin_port);
}

void Endpoint::Send(zenmo::SocketAddress to, const std::string& hex, uint64_t serial) const {
  const std::string bytes = FromHex(hex);
  const auto frame = zenmo_network::detail::BuildCrc16Frame(
      serial, std::vector<uint8_t>(bytes.begin(), bytes.end()));
  SendBytes(to, frame.data(), frame.size());
}

Endpoint::Datagram Endpoint::Receive() const {
  const Datagram raw = ReceiveRaw();
  const std::string bytes = FromHex(raw.hex);
  zenmo_network::RecvPackage message;
  message.buffer.assign(bytes.begin(), bytes.end());
  if (!zenmo_network::detail::DecodeFrame(&message)) throw std::runtime_error("bad " + raw.hex);
  return {raw.sender, ToHex(message.data(), message.length()), message.protocolVer, message.serial};
}

Endpoint::Datagram Endpoint::ReceiveNext(const std::string& beginning) const {
  Datagram datagram;
  while (!(datagram = Receive()).hex.starts_with(beginning)) {
  }
  return datagram;
}

void Endpoint::SendRaw(zenmo::SocketAddress to, const std::string& hex) const {
  const std::string bytes = FromHex(hex);
  SendBytes(to, bytes.data(), bytes.size());
}

void Endpoint::SendBytes(zenmo::SocketAddress to, const void* bytes, size_t size) const {
  const sockaddr_in target{AF_INET, htons(to.port), {to.ip}};
  if (sendto(socket_.get(), bytes, size, 0, reinterpret_cast<const sockaddr*>(&target),
             sizeof(target)) < 0) {
    throw std::runtime_error("can't send to " + zenmo::SockAddrToString(to.ip));
  }
}

Endpoint::Datagram Endpoint::ReceiveRaw() const {
  if (!IsReadable(socket_.get(), kLongestWaitMs)) throw std::runtime_error("nothing arrived");
  char bytes[4096];
  sockaddr_in sender{};
  socklen_t sender_size = sizeof(sender);
  const ssize_t size = recvfrom(socket_.get(), bytes, sizeof(bytes), 0,
                                reinterpret_cast<sockaddr*>(&sender), &sender_size);
  if (size < 0) throw std::runtime_error("can't receive");
  return {{sender.sin_addr.s_addr, ntohs(sender.sin_port)}, ToHex(bytes, size)};
}

bool Endpoint::IsQuiet() const { return !IsReadable(socket_.get(), 0); }

}  // namespace nettrans_testing
