// Runs the outside program that asks the router to forward this client's ports, where one
// is installed: the file DODOzA beside the running program.
//
//   DODOzA 1 <local address, its four bytes as a signed number> <UDP port> <TCP port>
//
// On success it writes the public TCP and UDP port, 16 bits each and little-endian, into
// the file DODOzA_UDP_TCP_PORT of the private runtime folder, and exits with 0.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "nettrans/neighbourhood/neighbourhood_times.h"
#include "nettrans/neighbourhood/own_identity.h"
#include "platform/base/thread.h"

class ChildProcess;

namespace zenmo_network::detail {

// Start, FollowAddress and Stop never run at once; the result may be read on any thread.
class UpnpHelper {
 public:
  struct Result {
    bool mapped = false;  // by the last run that ended
    bool ever_mapped = false;
    uint16_t udp_port = 0;
    uint16_t tcp_port = 0;
  };

  // The public port of `own` follows the result.
  UpnpHelper(OwnIdentity* own, const NeighbourhoodTimes& times) : own_(own), times_(times) {}
  ~UpnpHelper() { Stop(); }

  // Returns at once: a thread of its own waits for the program.
  void Start(uint16_t tcp_port);
  // Once more, if it has run with another local address.
  void FollowAddress(uint16_t tcp_port);
  // Ends that wait and leaves the program running, as the time limit does.
  void Stop();

  Result result() const;

 private:
  void RunUPnPHelper(uint16_t tcp_port);
  std::optional<int> WaitForExitCode(ChildProcess* helper) const;
  void OnMapped(uint32_t ports);
  void OnNotMapped();

  OwnIdentity* const own_;
  const NeighbourhoodTimes& times_;
  std::atomic<bool> stopping_{false};
  std::atomic<uint32_t> told_ip_{0};  // by the last run
  base::Thread thread_{"UPnPHelper"};

  mutable std::mutex mutex_;
  Result result_;
};

}  // namespace zenmo_network::detail
