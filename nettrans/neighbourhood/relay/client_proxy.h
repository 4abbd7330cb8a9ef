// The relay client: lets two clients exchange datagrams when one of them can't be
// reached directly. A reachable client serves as a relay (RelayService), one behind NAT
// registers with a relay (RelayRegistration). The NAT type decides anew at every step.
#pragma once

#include <mutex>
#include <span>

#include "nettrans/neighbourhood/nat/nat_checker.h"
#include "nettrans/neighbourhood/relay/relay_registration.h"
#include "nettrans/neighbourhood/relay/relay_service.h"
#include "platform/base/thread.h"
#include "platform/base/waitable_event.h"

namespace zenmo_network::detail {

// Serves one run of the core. Stop belongs to the owner, the rest may come from any
// thread. A receiver may still be inside it after Stop: it must live until the threads
// that deliver messages have ended.
class ClientProxy {
 public:
  // All outlive the relay client. The checker's replies come with the relays' word.
  ClientProxy(const CoreParts& core, const OwnIdentity& own, const NeighbourhoodTimes& times,
              NatChecker* nat_checker)
      : context_{core, own, times}, nat_checker_(nat_checker) {}
  ~ClientProxy() { Stop(); }

  // Begins to receive and to work, unless it has begun or has been stopped. Only a client
  // that is `enabled` registers with relays.
  void Start(bool enabled);
  // For good, after the command engine and before the UDP client: the peers are told.
  void Stop();

  // Both are false for more than 1380 bytes. The first goes to a user who is registered
  // with the relay, the second to a user at an address that the relay can reach.
  bool SendToUser(zenmo::SocketAddress relay, uint32_t user_id, std::span<const uint8_t> data);
  bool PostThroughProxy(zenmo::SocketAddress relay, zenmo::SocketAddress target, uint32_t user_id,
                        std::span<const uint8_t> data);

  // Whether this client is registered with a relay at that address.
  bool IsRelay(uint32_t ip) const { return registration_.IsRelay(ip); }

  IpRequestStats TakeStats() { return context_.statistics.Take(); }

 private:
  void RunRounds();

  // On the thread that received the message.
  static void Receive(void* self, const RecvPackage& message);
  void OnPacket(zenmo::SocketAddress sender, std::span<const uint8_t> bytes);
  void Deliver(zenmo::SocketAddress sender, std::span<const uint8_t> data) const;

  RelayContext context_;
  NatChecker* const nat_checker_;
  RelayRegistration registration_{context_};
  RelayService service_{context_};

  std::mutex start_mutex_;  // no thread starts once the stop is signalled
  base::WaitableEvent stop_{true, false};
  base::Thread thread_{"RelayClient"};
};

}  // namespace zenmo_network::detail
