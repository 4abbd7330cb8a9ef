// The service's own measuring of its line: the upload test, then the download test. Every session
// hears each figure, and the finished run is recorded.
#pragma once

#include <optional>

#include "peerhost/bandwidth_test/download_bandwidth.h"
#include "peerhost/bandwidth_test/upload_bandwidth.h"
#include "peerhost/core/loop_callbacks.h"

namespace transfer {

class SessionList;

// Belongs to the thread "listener", and outlives it.
class BandwidthRun {
 public:
  explicit BandwidthRun(SessionList* sessions) : sessions_(sessions) {}

  // Before "listener" starts.
  void set_waits(const zenmo_network::BandwidthWaits& waits);

  // Once. See bandwidth_schedule.h.
  void StartIfDue(scoped_refptr<INetwork> network);
  // A run that hasn't finished isn't recorded.
  void Stop();

  // -1 while the test has no result.
  int upload_figure() const { return upload_.GetAveragePing(); }
  int download_figure() const { return download_.GetSpeed(); }

 private:
  void OnUploadBandwidthTest(int figure);
  void OnDownloadBandwidthTest(int figure);

  SessionList* const sessions_;
  std::optional<LoopCallbacks> callbacks_;  // of a run
  zenmo_network::UploadBandwidthTest upload_;
  zenmo_network::DownloadBandwidthTest download_;
};

}  // namespace transfer
