// "zmservice_crash.dat": which state the service was last in, for whoever looks
// after a crash.
#pragma once

#include <mutex>

#include "peerhost/process/mapped_record_file.h"
#include "platform/base/time.h"

class ServiceStateFile {
 public:
  enum State {
    kRunning = 0,
    kChannelFailed = 1,  // a host has gone
  };

  // One for the process. Its first use writes the process id.
  static ServiceStateFile* Instance();

  // From any thread. Without a file it does nothing.
  void SetState(State state);

 private:
  ServiceStateFile();

  const base::TimeTicks created_ = base::TimeTicks::Now();
  std::mutex mutex_;
  MappedRecordFile file_;
};
