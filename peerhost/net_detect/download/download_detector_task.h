// Runs a download detector on a thread of its own.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <thread>

#include "nettrans/include/network.h"
#include "peerhost/net_detect/net_detect_report.h"
#include "platform/base/md5.h"
#include "platform/base/ref_counted.h"
#include "platform/base/waitable_event.h"

// One thread owns it.
class DownloadDetectorTask {
 public:
  ~DownloadDetectorTask() { Finish(); }

  // Once. False for a hash that isn't 32 hexadecimal digits, and without a thread. The callback
  // may be empty; it is called from several threads, until Finish returns.
  bool Start(const std::string& hash_text, int32_t app_id, scoped_refptr<INetwork> network,
             zenmo_network::NetDetectTextCallback log);
  // False while the detector is at work.
  bool WaitForEnd(base::TimeDelta limit) { return ended_.TimedWait(limit); }
  // Ends the detector, which first completes its lookup stage. True when a block has arrived.
  bool Finish();

 private:
  void Run(const base::MD5Digest& hash, int32_t app_id, scoped_refptr<INetwork> network,
           const zenmo_network::NetDetectTextCallback& log);

  std::atomic<bool> done_ = false;
  base::WaitableEvent ended_{/*manual_reset=*/true, /*initially_signaled=*/false};
  bool succeeded_ = false;
  std::thread thread_;
};
