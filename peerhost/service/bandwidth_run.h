// The service's own measuring of its line: the upload test, then the download test. Every session
// hears each figure, and the finished run is recorded.
#pragma once

#include "peerhost/bandwidth_test/download_bandwidth.h"
#include "peerhost/bandwidth_test/upload_bandwidth.h"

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
  // Waits for the echo under way. A run that hasn't finished isn't recorded.
  void Stop();

  // -1 while the test has no result.
  int upload_figure() const { return upload_.GetAveragePing(); }
  int download_figure() const { return download_.GetSpeed(); }

 private:
  zenmo_network::Measurement::Callback ToListener(void (BandwidthRun::*handler)(int));
  void OnUploadBandwidthTest(int figure);
  void OnDownloadBandwidthTest(int figure);

  SessionList* const sessions_;
  bool stopped_ = false;
  zenmo_network::UploadBandwidthTest upload_;
  zenmo_network::DownloadBandwidthTest download_;
};

}  // namespace transfer
