// Asks the servers for this client's NAT type.
//
// The request is command 41. Its answer, 49, brings the type and a token, which the
// probe, command 15, carries back to the answer's sender with the public port.
#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>

#include "nettrans/neighbourhood/core_parts.h"
#include "nettrans/neighbourhood/neighbourhood_times.h"
#include "nettrans/neighbourhood/own_identity.h"

namespace zenmo_network::detail {

// From any thread. What it finds becomes the NAT type of the own identity.
class NatDetector {
 public:
  // All outlive the detector.
  NatDetector(const CoreParts& core, OwnIdentity& own, const NeighbourhoodTimes& times)
      : core_(core), own_(own), times_(times) {}

  // Waits for the answer; NT_UNKNOWN when none comes in time. The stored type when the
  // core isn't running, or stops meanwhile.
  ZNatType DetectNatType();

  // For any message that nobody took. An answer counts from any sender, and also late.
  void OnNatReply(const RecvPackage& message);
  // Sends the probe that had to wait for the public port.
  void OnUserInfo(const UserInfo& info);
  // Gives up on a request that has waited too long.
  void Poll();

 private:
  struct NatProbeRecord {
    // False, with the token forgotten, for an answer without its mark.
    bool ParseReply(const RecvPackage& answer);

    struct Token {
      uint32_t value;
      zenmo::SocketAddress sender;
    };

    uint32_t user_id = 0;
    uint16_t port = 0;  // the public one
    ZNatType nat_type = NT_UNKNOWN;
    base::TimeTicks requested;  // null while no request waits
    std::optional<Token> token;
  };

  // These hold the lock.
  void SendNatRequest();
  void SendNatProbe();
  void ApplyTimeLimit();
  void Finish();

  const CoreParts& core_;
  OwnIdentity& own_;
  const NeighbourhoodTimes& times_;

  std::mutex mutex_;
  std::condition_variable finished_;
  std::optional<NatProbeRecord> record_;  // from the first request on
};

}  // namespace zenmo_network::detail
