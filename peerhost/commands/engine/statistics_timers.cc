#include "peerhost/commands/engine/statistics_timers.h"

#include "peerhost/commands/uploads/cloud_upload_stat.h"
#include "peerhost/records/transfers/counters_json.h"

namespace transfer {

void StatisticsTimers::Report() {
  // First, so that a slow report doesn't stretch the period.
  timer_.StartOnce(FROM_HERE, kReportPeriod, [this] { Report(); });
  if (core().p2p) {
    SendMusicCdnStat();
    SendMVStat();
  }
  SendCloudUploadStat(session());
}

void StatisticsTimers::SendMusicCdnStat() {
  // The last two look swapped, and are what hosts expect.
  const MusicCdnStat stat{.cloudBufDownCount = p2p().GetCloudBufDownCount(),
                          .cloudFileDownCount = p2p().GetCloudDownKBCount(),
                          .cloudDownKBCount = p2p().GetCloudFileDownCount()};
  base::DictionaryValue message = NewMessage(TC::kMusicCdnStat);
  WriteCounters(stat, &message);
  session().SendTransportControl(std::move(message));
  p2p().ResetCloudDownCounters();
}

void StatisticsTimers::SendMVStat() {
  zenmo_p2p::SpeedStat stat;
  p2p().GetSpeedStat(&stat);
  base::DictionaryValue message = NewMessage(TC::kMVStat);
  WriteCounters(stat, &message);
  session().SendTransportControl(std::move(message));
  p2p().ResetSpeedStat();
}

}  // namespace transfer
