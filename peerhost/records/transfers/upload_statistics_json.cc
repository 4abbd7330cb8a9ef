#include "peerhost/records/transfers/upload_statistics_json.h"

#include "peerhost/records/transfers/field_table.h"

namespace transfer {

void WriteUploadStatistics(const UploadStatistics& statistics, base::DictionaryValue* message) {
  message->SetInteger("lifeTime", statistics.lifeTime);
  base::ListValue channel_times;
  for (int32_t seconds : statistics.channelTimes) channel_times.Append(seconds);
  message->Set("channelTimes", std::move(channel_times));
  message->SetInteger("totalUploadTime", statistics.totalUploadTime);
  message->SetInteger("uploadTotalKBytes", statistics.uploadTotalKBytes);
  message->SetInteger("checksumHtml5Count", statistics.checksumHtml5Count);

  if (statistics.sourcesUploadData.empty()) return;
  using Record = zenmo_p2p::PeerUploadRecord;
  static constexpr Field<Record> kPeer[] = {JSON_FIELD(peerIP), JSON_FIELD(speed)};
  message->Set("sourcesUploadData", ToList(kPeer, statistics.sourcesUploadData));
}

}  // namespace transfer
