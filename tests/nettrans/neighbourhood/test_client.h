// A network core of the built library, with ears for what it receives and reports.
#pragma once

#include <functional>
#include <map>
#include <mutex>

#include "common/unknown.h"
#include "nettrans/neighbourhood/neighbourhood.h"
#include "tests/nettrans/neighbourhood/endpoint.h"
#include "tests/nettrans/network_host.h"

namespace nettrans_testing {

using zenmo_network::detail::NeighbourhoodTimes;

constexpr base::TimeDelta Milliseconds(int count) {
  return base::TimeDelta::FromMilliseconds(count);
}
inline constexpr base::TimeDelta kNever = base::TimeDelta::FromHours(1);

// The messages that the receivers of one word got.
class Inbox {
 public:
  static void Receive(void* self, const zenmo_network::RecvPackage& message);
  // All that have arrived once there are so many.
  std::vector<Endpoint::Datagram> WaitFor(size_t count);

 private:
  std::mutex mutex_;
  std::vector<Endpoint::Datagram> messages_;
};

// A second result is a failure.
class NatObserver : public zenmo::Implements<INatCheckObserver> {
 public:
  void OnNatType(zenmo_network::ZNatType type) override;
  int WaitForResult() const;
  bool has_result() const { return result_ >= 0; }

  // Runs inside the call.
  std::function<void()> then;

 private:
  std::atomic<int> result_{-1};
};

// Has client version 1010.
class TestClient {
 public:
  struct Options {
    uint32_t user_id = 1001;
    // For candidates, NAT requests and announcements; none without a port.
    zenmo::SocketAddress server;
    NeighbourhoodTimes times;
    int port = 27000;
  };

  // Returns when it is started.
  explicit TestClient(const Options& options);

  INetwork* operator->() const { return host_.network.get(); }
  // What the layers inside the library see.
  zenmo_network::detail::Neighbourhood& inside() const;
  zenmo::SocketAddress on_loopback() const;

  void Restart();
  // The NAT type is set, since the machine's own address may count as public.
  void LogIn(int32_t nat_type, zenmo::SocketAddress seen_at = {});
  Inbox& Listen(int32_t word);

  // Returns when the core has dealt with all that was sent to it on loopback before.
  void WaitForEarlierMessages();

 private:
  std::map<int32_t, Inbox> inboxes_;
  NetworkHost host_;
};

}  // namespace nettrans_testing
