// A copy of the transfer service with a network core beside it.
#pragma once

#include <sys/types.h>

#include <memory>
#include <optional>
#include <string>

#include "peerhost/testing/test_host.h"
#include "platform/base/files.h"

namespace transfer {

// One at a time in a test program: its hosts find it through the program's own
// runtime folder.
class ServiceProcess {
 public:
  // Over scripted_nettrans, which explains the script, or over another core.
  explicit ServiceProcess(const std::string& script = "{}",
                          const char* core = "scripted_nettrans.so");
  ServiceProcess(const ServiceProcess&) = delete;
  ServiceProcess& operator=(const ServiceProcess&) = delete;
  // Unless the test has seen its end, the service has to end in order here. Only the exit code
  // tells of a race or a leak that a sanitizer has found in it.
  ~ServiceProcess();

  pid_t id() const { return id_; }
  // Where the copies lie.
  const std::string& folder() const { return folder_; }

  // Throws when there is none within the limit.
  std::unique_ptr<HostChannel> OpenSession();

  // None when it is still running after the limit.
  std::optional<int> WaitForExitCode(base::TimeDelta limit = kLimit);

  // Has the scripted core raise a notice on its own thread; see its notice_thread.h.
  void Raise(const std::string& notice);

  // What the service did with the core so far.
  std::string CoreLog() const;
  // The same, once it holds the text so many times. Throws when it never does.
  std::string AwaitCoreLog(const std::string& text, int times = 1) const;

 private:
  const std::string folder_;
  const base::ScopedFD notices_;
  pid_t id_;
};

}  // namespace transfer
