// The service itself: the network core, a session for each host, and the list of the songs that
// it shares while it has none.
//
//   handler->LoadNetworkCore();
//   handler->set_exit_callback(...);
//   handler->Start();
//   ...                          // until the exit callback comes
//   handler->Stop();
//
// The public functions belong to the main thread, all else happens on the I/O thread
// "listener".
#pragma once

#include <memory>
#include <optional>

#include "peerhost/core/network_core.h"
#include "peerhost/service/bandwidth_run.h"
#include "peerhost/service/core_notices.h"
#include "peerhost/service/session_list.h"
#include "peerhost/service/transfer_listener.h"
#include "peerhost/service/transfer_notices.h"
#include "peerhost/share_list/net_share_list.h"
#include "platform/base/thread.h"

namespace transfer {

class TransferHandler : public base::RefCountedThreadSafe<TransferHandler> {
 public:
  // Null when there is no memory for it.
  static scoped_refptr<TransferHandler> Create();

  // From beside the program. False when there is no core that works.
  bool LoadNetworkCore();

  // Called on the I/O thread when a host has left, perhaps more than once. Without one the
  // service stays, and shares songs from the end of its last session until the next host comes.
  void set_exit_callback(base::Closure callback) { exit_callback_ = std::move(callback); }

  // Before Start.
  void set_bandwidth_waits(const zenmo_network::BandwidthWaits& waits) {
    bandwidth_run_.set_waits(waits);
  }

  // How long a session waits for the host that has asked for it. Before Start.
  void set_unopened_session_limit(base::TimeDelta limit) { unopened_session_limit_ = limit; }
  // Before Start.
  void set_sharing_waits(const SharingWaits& waits) { sharing_waits_ = waits; }

  // Returns at once. False when the I/O thread can't start, so that nobody could reach the service.
  bool Start();
  // Ends all sessions and the I/O thread. Threads of the core may go on until the
  // handler goes; what they tell is dropped.
  void Stop();

 private:
  friend class base::RefCountedThreadSafe<TransferHandler>;
  TransferHandler();
  ~TransferHandler();

  void CreateShareList();
  bool CreateSession(const std::string& channel);
  void OnSessionError(TransferSession* session);
  void OnSessionGone();

  NetworkCore core_;
  const std::shared_ptr<p2p_test::P2PDownloadHub> p2p_test_hub_;
  ServiceObjects service_;
  base::Closure exit_callback_;
  base::TimeDelta unopened_session_limit_ = base::TimeDelta::FromSeconds(60);
  SharingWaits sharing_waits_;
  std::unique_ptr<TransferListener> listener_;
  SessionList sessions_;
  // These since Start.
  std::shared_ptr<CoreNotices> core_notices_;
  std::optional<TransferNotices> transfer_notices_;
  std::optional<NetShareList> share_list_;
  base::Timer before_sharing_;
  BandwidthRun bandwidth_run_{&sessions_};
  base::Thread thread_{"listener"};
};

}  // namespace transfer
