// Takes the messages of look-up servers and peers to the peer-download test of their file.
//
// The service starts no test, so there it drops them all.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>

#include "nettrans/include/network.h"
#include "peerhost/p2p_test/lookup_answer.h"
#include "platform/base/ref_counted.h"

namespace p2p_test {

class P2PDownload;

// Held by a shared_ptr. From any thread. A thread of the core may be the last to hold it, so
// its owner keeps the network object, and stops that before it lets go of it.
class P2PDownloadHub : public std::enable_shared_from_this<P2PDownloadHub> {
 public:
  ~P2PDownloadHub();

  // Once.
  void RegisterCallbacks(scoped_refptr<INetwork> network);
  // In place of an earlier test of its file.
  void Add(std::shared_ptr<P2PDownload> test);

  // From the host's configuration.
  uint16_t channel_id() const { return channel_id_; }
  void set_channel_id(uint16_t id) { channel_id_ = id; }
  bool is_netbar() const { return is_netbar_; }
  void set_is_netbar(bool is_netbar) { is_netbar_ = is_netbar; }

 private:
  struct Receiver {
    int32_t id;
    zenmo_network::CommandReceiverFn function;
  };
  static const Receiver kReceivers[3];

  template <void (P2PDownload::*wrapper)(Bytes)>
  static void Route(void* context, const zenmo_network::RecvPackage& message);
  std::shared_ptr<P2PDownload> Find(const base::MD5Digest& hash);

  std::atomic<uint16_t> channel_id_{3398};
  std::atomic<bool> is_netbar_{false};
  scoped_refptr<INetwork> network_;
  void* context_ = nullptr;

  std::mutex mutex_;
  std::map<base::MD5Digest, std::shared_ptr<P2PDownload>> tests_;
};

}  // namespace p2p_test
