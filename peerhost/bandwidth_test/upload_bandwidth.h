// Rates the way up: it finds the last public router on the routes to both test servers, and pings
// it in five steps of four. Without such a router it reports kNoFigure at once.
//
// Steps are counted for the whole process: a later run reports in place of its first pings.
#pragma once

#include <string>

#include "peerhost/bandwidth_test/measurement.h"
#include "peerhost/bandwidth_test/shortest_time.h"

namespace zenmo_network {

class UploadBandwidthTest final : public Measurement {
 public:
  UploadBandwidthTest() : Measurement("UploadBandwidthTest") {}
  ~UploadBandwidthTest() { Stop(); }

  // How many of the shortest round trip fit into a second, or kNoFigure. From any thread.
  int GetAveragePing() const { return round_trips_.PerSecond(1); }

 private:
  void FirstStep() override { OnGetLastCrossPublicIP(); }
  void OnGetLastCrossPublicIP();
  void OnPing();

  std::string public_address_;
  ShortestTime round_trips_;
};

}  // namespace zenmo_network
