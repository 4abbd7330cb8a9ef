// Rates the way down: it fetches a test file from the setting CONTENT_HOST in five steps, and
// reports in a sixth. Without the setting it reports at its first step.
//
// Steps are counted for the whole process: a later run reports at its first step, too.
#pragma once

#include <memory>
#include <string>

#include "nettrans/include/network.h"
#include "peerhost/bandwidth_test/measurement.h"
#include "peerhost/bandwidth_test/shortest_time.h"

namespace zenmo_network {

// "host[:port]"; empty by default.
std::string GetContentHost();

class DownloadBandwidthTest final : public Measurement {
 public:
  DownloadBandwidthTest() : Measurement("DownloadBandwidthTest") {}
  ~DownloadBandwidthTest() { Stop(); }

  // Before Start. Without one the steps fetch nothing.
  void set_network(scoped_refptr<INetwork> network) { network_ = std::move(network); }

  // Kilobytes a second of the fastest download, or kNoFigure. The file counts as 200 kilobytes,
  // whatever its size. From any thread.
  int GetSpeed() const;

 private:
  void FirstStep() override { OnDownloadTest(); }
  void OnDownloadTest();
  void Download(const std::string& host);

  scoped_refptr<INetwork> network_;
  // Shared with the downloads, which may end after the test has gone.
  const std::shared_ptr<ShortestTime> times_ = std::make_shared<ShortestTime>();
};

}  // namespace zenmo_network
