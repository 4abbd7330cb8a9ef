// A copy of the transfer service with a scripted network core beside it.
#pragma once

#include <sys/types.h>

#include <memory>
#include <optional>
#include <string>

#include "peerhost/testing/host_channel.h"

namespace transfer {

inline constexpr base::TimeDelta kLimit = base::TimeDelta::FromSeconds(30);

// One at a time in a test program: its hosts find it through the program's own
// runtime folder.
class ServiceProcess {
 public:
  // The script is that of scripted_nettrans.
  explicit ServiceProcess(const std::string& script = "{}");
  ServiceProcess(const ServiceProcess&) = delete;
  ServiceProcess& operator=(const ServiceProcess&) = delete;
  ~ServiceProcess();

  pid_t id() const { return id_; }

  // Throws when there is none within the limit.
  std::unique_ptr<HostChannel> OpenSession();

  // None when it is still running after the limit.
  std::optional<int> WaitForExitCode(base::TimeDelta limit = kLimit);

  // What the service did with the core so far.
  std::string CoreLog() const;

 private:
  const std::string folder_;
  pid_t id_;
};

}  // namespace transfer
