/*
 * Passes a host's upload limits to the P2P object, and gathers that object's counters into one
 * reply when the host asks for them.
 */
#include "peerhost/commands/uploads/upload_limits.h"

#include "peerhost/records/transfers/upload_statistics_json.h"

namespace transfer {

void UploadLimits::SetUploadBandLimit(const Request& request) {
  p2p().SetUploadLimit(request.Integer("maxUpBand"));
}

void UploadLimits::SetUploadChannelCount(const Request& request) {
  p2p().SetUploadChannel(request.Integer("uploadChannel"));
}

void UploadLimits::ReportUploadStatistics(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  // Leaving here also skips the reset below, so the running count isn't lost without a report.
  if (!reply) return;
  UploadStatistics statistics;
  p2p().GetUploadTimes(&statistics.lifeTime, statistics.channelTimes);
  statistics.totalUploadTime = p2p().GetTotalUploadTime();
  statistics.uploadTotalKBytes = p2p().GetUploadTotalKBytes();
  statistics.checksumHtml5Count = p2p().GetChecksumHtml5Count();
  p2p().GetSourcesUploadData(&statistics.sourcesUploadData);
  WriteUploadStatistics(statistics, &*reply);
  session().SendTransportControl(std::move(reply));
  // Last, since the calls above must read the counters before they are cleared.
  p2p().ResetUploadStat();
}

}  // namespace transfer
