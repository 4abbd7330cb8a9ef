// The role of a client behind NAT: obtains relay candidates from the servers, registers
// with one, tells the servers which, and keeps the way through the NAT open.
//
// A relay that falls silent is asked once more, then the next candidate is.
#pragma once

#include <mutex>
#include <vector>

#include "nettrans/neighbourhood/relay/relay_context.h"

namespace zenmo_network::detail {

// RunRound belongs to the relay client's thread; the rest may come from any.
class RelayRegistration {
 public:
  explicit RelayRegistration(RelayContext& context) : context_(context) {}

  // Candidates are used up without a registration while it is off.
  void SetEnabled(bool enabled);

  // May wait for the servers, 7.5 seconds at most.
  void RunRound();

  // Whether it is the current relay's address.
  bool IsRelay(uint32_t ip) const;

  // What a relay sends counts only from the current relay's address, at any port.
  void OnAccepted(zenmo::SocketAddress sender, uint32_t relay_id);
  void OnClosing(zenmo::SocketAddress sender);
  void OnKeepAliveAnswer(zenmo::SocketAddress sender, uint32_t relay_id);

 private:
  // These hold the lock. The first two are false when there is no candidate left.
  bool TryAgain();
  bool TakeCandidate();
  void Register();
  void MarkAlive();

  void ObtainCandidates();
  std::vector<uint8_t> RequestCandidates();
  // False when there is none to try.
  bool AddCandidates(const std::vector<zenmo::SocketAddress>& candidates);

  RelayContext& context_;

  // The relay client's thread.
  int failed_obtains_ = 0;
  base::TimeTicks last_obtain_;

  mutable std::mutex mutex_;
  bool enabled_ = true;
  std::vector<zenmo::SocketAddress> candidates_;  // the last is tried first
  zenmo::SocketAddress relay_;
  uint32_t relay_id_ = 0;
  bool connected_ = false;
  bool may_repeat_ = false;  // whether the relay gets a second chance
  base::TimeTicks last_asked_;
  base::TimeTicks last_alive_;
  bool announce_pending_ = false;
  uint32_t announced_user_ = 0;
};

}  // namespace zenmo_network::detail
