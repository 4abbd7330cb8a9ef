#include "platform/win32/icmp_echo.h"

#include <linux/errqueue.h>
#include <netinet/in.h>
#include <netinet/ip_icmp.h>
#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>
#include <string>

#include "platform/base/files.h"

namespace {

constexpr uint16_t kUnusedPort = 33434;  // reserved for tracing routes

// What came back: an answer, or an error that the system has matched to the socket.
struct Arrival {
  uint32_t sender = 0;
  int time_to_live = 0;
  std::optional<sock_extended_err> error;

  bool IsIcmp(uint8_t type) const {
    return error && error->ee_origin == SO_EE_ORIGIN_ICMP && error->ee_type == type;
  }
  bool IsIcmp(uint8_t type, uint8_t code) const { return IsIcmp(type) && error->ee_code == code; }
};

// Serves one echo, so that a late answer is never taken for another's.
class EchoSocket {
 public:
  EchoSocket() : socket_(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, IPPROTO_ICMP)) {
    is_udp_ = !socket_.is_valid();
    if (is_udp_) socket_.reset(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, IPPROTO_UDP));
  }

  bool is_udp() const { return is_udp_; }

  bool Connect(uint32_t address, uint8_t time_to_live) {
    const sockaddr_in target{AF_INET, htons(kUnusedPort), {address}, {}};
    return Set(IP_RECVERR, 1) && Set(IP_RECVTTL, 1) && Set(IP_MTU_DISCOVER, IP_PMTUDISC_DONT) &&
           (time_to_live == 0 || Set(IP_TTL, time_to_live)) &&
           connect(socket_.get(), reinterpret_cast<const sockaddr*>(&target), sizeof(target)) == 0;
  }

  // Where the echo comes from, once it is connected.
  uint32_t own_address() const {
    sockaddr_in own{};
    socklen_t size = sizeof(own);
    getsockname(socket_.get(), reinterpret_cast<sockaddr*>(&own), &size);
    return own.sin_addr.s_addr;
  }

  bool Send(std::string_view payload) {
    std::string packet;
    if (!is_udp_) {  // the system fills in identifier and checksum
      packet.resize(sizeof(icmphdr));
      packet[0] = ICMP_ECHO;
    }
    packet += payload;
    return send(socket_.get(), packet.data(), packet.size(), 0) >= 0;
  }

  std::optional<Arrival> Wait(base::TimeTicks deadline, const std::stop_token& stop) {
    const std::stop_callback wake(stop, [this] { shutdown(socket_.get(), SHUT_RDWR); });
    while (!stop.stop_requested()) {
      const int64_t left_us = (deadline - base::TimeTicks::Now()).InMicroseconds();
      if (left_us <= 0) return std::nullopt;
      pollfd ready{socket_.get(), POLLIN, 0};
      if (poll(&ready, 1, static_cast<int>((left_us + 999) / 1000)) < 0 && errno != EINTR) {
        return std::nullopt;
      }
      std::optional<Arrival> arrival = Receive(MSG_ERRQUEUE);
      if (!arrival) arrival = Receive(0);
      // A router that names a better one has passed the echo on all the same.
      if (arrival && !arrival->IsIcmp(ICMP_REDIRECT)) return arrival;
    }
    return std::nullopt;
  }

 private:
  bool Set(int option, int value) {
    return setsockopt(socket_.get(), IPPROTO_IP, option, &value, sizeof(value)) == 0;
  }

  // The packet's own bytes are dropped.
  std::optional<Arrival> Receive(int flags) {
    sockaddr_in sender{};
    alignas(cmsghdr) char control[256];
    msghdr message{};
    message.msg_name = &sender;
    message.msg_namelen = sizeof(sender);
    message.msg_control = control;
    message.msg_controllen = sizeof(control);
    if (recvmsg(socket_.get(), &message, flags | MSG_DONTWAIT) < 0) return std::nullopt;

    Arrival arrival;
    for (cmsghdr* item = CMSG_FIRSTHDR(&message); item; item = CMSG_NXTHDR(&message, item)) {
      if (item->cmsg_level != IPPROTO_IP) continue;
      if (item->cmsg_type == IP_TTL) {
        std::memcpy(&arrival.time_to_live, CMSG_DATA(item), sizeof(int));
      } else if (item->cmsg_type == IP_RECVERR) {  // the error, then who reported it
        std::memcpy(&arrival.error.emplace(), CMSG_DATA(item), sizeof(sock_extended_err));
        std::memcpy(&sender, CMSG_DATA(item) + sizeof(sock_extended_err), sizeof(sender));
      }
    }
    arrival.sender = sender.sin_addr.s_addr;
    return arrival;
  }

  base::ScopedFD socket_;
  bool is_udp_;
};

}  // namespace

std::optional<IcmpEchoReply> IcmpSendEcho(uint32_t address, std::string_view payload,
                                          uint8_t time_to_live, base::TimeDelta timeout,
                                          const std::stop_token& stop) {
  EchoSocket echo;
  if (stop.stop_requested() || !echo.Connect(address, time_to_live)) return std::nullopt;
  const base::TimeTicks sent = base::TimeTicks::Now();
  if (!echo.Send(payload)) return std::nullopt;
  const std::optional<Arrival> arrival = echo.Wait(sent + timeout, stop);
  if (!arrival) return std::nullopt;
  const base::TimeDelta round_trip = base::TimeTicks::Now() - sent;

  const bool from_target = arrival->sender == address;
  const bool ran_out = arrival->IsIcmp(ICMP_TIME_EXCEEDED, ICMP_EXC_TTL);
  // "Unreachable" shows the way to its sender, whatever the reason. This machine says it of a
  // neighbour that is silent.
  const bool is_refusal =
      arrival->IsIcmp(ICMP_DEST_UNREACH) && (from_target || arrival->sender != echo.own_address());
  if (arrival->error && !ran_out && !is_refusal) return std::nullopt;
  return IcmpEchoReply{arrival->sender, from_target, !ran_out,
                       static_cast<uint32_t>(round_trip.InMilliseconds()),
                       static_cast<uint8_t>(arrival->time_to_live)};
}
