// Finds out what NAT this client sits behind, with the help of a check server.
//
// Step 1 asks which port the server sees. Another one than other servers saw means a
// symmetric NAT. Else step 2 asks for an answer from another port, which only a NAT
// that doesn't filter by ports lets in.
#pragma once

#include <mutex>
#include <optional>
#include <span>
#include <string>

#include "nettrans/include/nat_check_observer.h"
#include "nettrans/neighbourhood/core_parts.h"
#include "nettrans/neighbourhood/neighbourhood_times.h"
#include "nettrans/neighbourhood/own_identity.h"
#include "platform/base/ref_counted.h"

namespace zenmo_network::detail {

// From any thread. The observer is called and released without the lock.
class NatChecker {
 public:
  // All outlive the checker.
  NatChecker(const CoreParts& core, const OwnIdentity& own, const NeighbourhoodTimes& times)
      : core_(core), own_(own), times_(times) {}

  // Begins afresh: the observer of a check under way hears nothing.
  void StartNatCheck(zenmo::SocketAddress server, INatCheckObserver* observer);
  // Where other servers see this client, for the check under way.
  void SetPeerIPPort(zenmo::SocketAddress peer);
  // Counts from any sender: answering from elsewhere is the test.
  void ParseCheckNat304Reply(std::span<const uint8_t> reply);
  // Tells the observer once the check has its result or a step has gone unanswered for too
  // long, and ends the check.
  void Poll();

  // Adds a line to Vadir8/nettrans_nat_check.log in the user's data folder, if somebody
  // has made that file.
  static void Log(const std::string& text);

 private:
  struct Check {
    scoped_refptr<INatCheckObserver> observer;
    zenmo::SocketAddress server;
    zenmo::SocketAddress peer;
    ZNatType nat_type = NT_UNKNOWN;
    uint16_t step = 0;  // the last one that was sent
    base::TimeTicks step_sent;
  };

  // These hold the lock.
  void SendCheck(uint16_t step);

  const CoreParts& core_;
  const OwnIdentity& own_;
  const NeighbourhoodTimes& times_;

  std::mutex mutex_;
  std::optional<Check> check_;
};

}  // namespace zenmo_network::detail
