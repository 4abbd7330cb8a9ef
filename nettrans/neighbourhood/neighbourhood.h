// The network core's place in the network: its addresses, the NAT that it sits behind,
// its relay, the other clients of its LAN, and whether there is a network at all.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "nettrans/neighbourhood/alive_watch.h"
#include "nettrans/neighbourhood/core_parts.h"
#include "nettrans/neighbourhood/lan_peer_finder.h"
#include "nettrans/neighbourhood/nat/nat_checker.h"
#include "nettrans/neighbourhood/nat/nat_detector.h"
#include "nettrans/neighbourhood/own_identity.h"
#include "nettrans/neighbourhood/relay/client_proxy.h"
#include "nettrans/neighbourhood/upnp_helper.h"

namespace zenmo_network::detail {

// The steps of start and stop belong to the core, as do those in between; the rest may come from
// any thread.
class Neighbourhood {
 public:
  Neighbourhood(std::string machine_id, CoreParts core);

  // For tests, before the start.
  void set_times(const NeighbourhoodTimes& times) { times_ = times; }

  // The start: before the ports are bound, and when the command engine runs. The second
  // step broadcasts on the LAN.
  void LearnAddresses();
  void Start(uint16_t local_port);
  // Once user information is there, on a running core that may use UDP.
  void StartRelayClient();
  // Whether the machine has another address than the start has found, or one more, as when the
  // network came later. Then the step after it does what the start did.
  bool HasMoved() const;
  void OnMoved();
  // The stop: between those of the command engine and the transports, and when the
  // threads of the transports have ended.
  void StopRelayClient();
  void Stop();

  // After every pass of the command engine, with the messages that nobody took.
  void Poll(const std::vector<RecvPackage>& unmatched);

  // Starts the relay client.
  void SetUserInfo(const UserInfo& info);

  OwnIdentity& own() { return own_; }
  NatDetector& nat_detector() { return nat_detector_; }
  NatChecker& nat_checker() { return nat_checker_; }
  AliveWatch& alive_watch() { return alive_watch_; }
  UpnpHelper& upnp_helper() { return upnp_helper_; }
  // Null unless the core is started.
  std::shared_ptr<ClientProxy> relay_client() const;

  // The sources that a download has on the LAN, for a layer that holds the core's handle.
  // Nobody, unless the finder runs.
  std::vector<LanPeer> GetPeers() const;
  bool IsLanPeer(uint32_t ip) const;

 private:
  void FindPeers();

  const CoreParts core_;
  NeighbourhoodTimes times_;
  OwnIdentity own_;
  NatDetector nat_detector_{core_, own_, times_};
  NatChecker nat_checker_{core_, own_, times_};
  std::vector<uint32_t> known_addresses_;  // as last learnt
  AliveWatch alive_watch_{times_};
  UpnpHelper upnp_helper_{&own_, times_};

  mutable std::mutex mutex_;
  std::shared_ptr<ClientProxy> relay_client_;
  std::unique_ptr<LanPeerFinder> finder_;
};

}  // namespace zenmo_network::detail
