// The network core's UDP endpoint: frames what it sends, checks and unwraps what
// arrives, forwards for clients that can't reach each other, and answers echoes.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <span>

#include "nettrans/common/reply_waiter.h"
#include "nettrans/udp/datagram_frames.h"
#include "nettrans/udp/echo_guard.h"
#include "nettrans/udp/fragment_assembler.h"
#include "nettrans/udp/socks5_udp_association.h"
#include "nettrans/udp/udp_socket.h"
#include "platform/base/thread.h"

namespace zenmo_network::detail {

// How the payload of a datagram is framed; the low byte of a send type.
enum TransmissionType : uint8_t {
  kNotByUdp = 0,
  kRawDatagram = 1,
  kWithCrc16 = 2,
  kWithCrc32 = 3,
  kInFragments = 4,
};

// Start and Stop belong to the owner; everything else may come from any thread
// at any time.
class UdpClient {
 public:
  // Gets each message on the receive thread, with no lock held.
  using ReceiveCallback = std::function<void(RecvPackage message)>;

  explicit UdpClient(ReceiveCallback receive);
  ~UdpClient() { Stop(); }

  // On the port or the next free one; false when there is none.
  bool Start(uint16_t port);
  // Ends the waits of SendAndWait, and later ones at once, until the next start.
  void EndWaits() { waiter_pool_.WakeAll(); }
  // Does that too, and joins the receive thread.
  void Stop();
  // That it is bound to; 0 while it is stopped.
  uint16_t local_port() const;

  // False for a payload that the type can't carry: frames take 1500 bytes,
  // fragments 32 times 1400.
  bool Send(uint8_t type, zenmo::SocketAddress to, uint64_t serial,
            std::span<const uint8_t> payload);

  // The number of bytes sent when that server's reply came within 2.5 seconds, -2 when it
  // didn't, -1 when nothing could be sent. The reply's length is 0 when it
  // doesn't fit the buffer.
  int32_t SendAndWait(zenmo::SocketAddress to, uint64_t serial, std::span<const uint8_t> payload,
                      void* reply, int32_t* reply_length);

  // From now on everything goes through the proxy's relay. False when the proxy refuses;
  // then nothing changes.
  bool AssociateSocks5(const ProxySettings& proxy, const std::atomic<bool>& stopping);
  // False when there is no relay, or none any more. Then everything goes directly.
  bool HasSocks5Relay();
  void DropSocks5Relay();

 private:
  struct Waiter {
    uint32_t server;  // who alone can answer
    std::span<uint8_t> buffer;
    int32_t length = 0;
  };

  std::shared_ptr<UdpSocket> socket() const;
  void DropRelay();  // with the socket's lock
  bool SendFragments(const UdpSocket& socket, zenmo::SocketAddress to, uint64_t serial,
                     std::span<const uint8_t> payload);
  void OnReadable(const UdpSocket& socket);
  void OnDatagram(const UdpSocket& socket, RecvPackage message);
  void OnFragment(const UdpSocket& socket, RecvPackage message);
  void OnEchoRequest(const UdpSocket& socket, RecvPackage message);
  void Deliver(RecvPackage message);
  bool AnswerWaiter(const RecvPackage& message);

  const ReceiveCallback receive_;
  base::Thread thread_{"UdpReceive"};

  mutable std::mutex socket_mutex_;
  std::shared_ptr<UdpSocket> socket_;
  std::unique_ptr<Socks5UdpAssociation> association_;

  FragmentAssembler assembler_;
  EchoGuard echo_guard_;  // receive thread

  ReplyWaiterPool waiter_pool_;
  std::mutex waiters_mutex_;
  std::map<uint64_t, Waiter*> waiters_;
};

}  // namespace zenmo_network::detail
