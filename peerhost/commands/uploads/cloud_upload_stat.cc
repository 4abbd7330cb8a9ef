/*
 * Reads the uploader's time counters into a fresh struct, writes them into a message and sends
 * that through the session's transport control.
 */
#include "peerhost/commands/uploads/cloud_upload_stat.h"

#include "peerhost/records/transfers/counters_json.h"

namespace transfer {

void SendCloudUploadStat(SessionContext& session) {
  if (!session.core().uploader) return;
  zenmo_p2p::UploadTimeStat stat;
  session.core().uploader->GetTimeStat(&stat);
  base::DictionaryValue message = NewMessage(TC::kCloudUploadStat);
  WriteCounters(stat, &message);
  session.SendTransportControl(std::move(message));
}

}  // namespace transfer
