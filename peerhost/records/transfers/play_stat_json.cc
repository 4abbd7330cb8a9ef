#include "peerhost/records/transfers/play_stat_json.h"

#include "peerhost/records/transfers/field_table.h"

namespace transfer {
namespace {

// The item is packed, so no table can point to its members.
base::DictionaryValue SourceOf(const zenmo_p2p::PlaySourceItem& item) {
  base::DictionaryValue source;
  source.SetString("ip", std::to_string(item.ip));
  source.SetInteger("port", item.port);
  source.SetInteger("sourceType", item.sourceType);
  source.SetInteger("natType", item.natType);
  source.SetInteger("currentStatus", item.currentStatus);
  source.SetInteger("downloadSpeed", item.downloadSpeed);
  source.SetInteger("downloadSize", item.downloadSize);
  return source;
}

}  // namespace

void WritePlayStat(const zenmo_p2p::TaskPlayStat& stat,
                   std::span<const zenmo_p2p::PlaySourceItem> sources,
                   base::DictionaryValue* message) {
  using Record = zenmo_p2p::TaskPlayStat;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(hashType),
      JSON_FIELD(useCdnGuarantees),
      JSON_FIELD(useCdnSpeedUp),
      JSON_FIELD(useCdnIdleTime),
      JSON_FIELD(cdn200kStaus),
      JSON_FIELD(cdn200KTimeConsuming),
      JSON_FIELD(cdnFullTextTrackerStaus),
      JSON_FIELD(cdnFullTextTrackerReqTimeConsuming),
      JSON_FIELD(cdnFullTextTrackerReqTimes),
      JSON_FIELD(cdnFullTextTrackerReqFailedTimes),
      JSON_FIELD(cdnFullTextDataSize),
      JSON_FIELD(cdnFullTextDataReqTimeConsuming),
      JSON_FIELD(cdnFullTextDataReqTimes),
      JSON_FIELD(cdnFullTextDataReqFailedTimes),
      JSON_FIELD(seaFileSendTimes),
      JSON_FIELD(seaFileRecvTimes),
      JSON_FIELD(seaFileReqTimeConsuming),
      JSON_FIELD(seaFileSuccessToSecBufTimeConsuming),
      JSON_FIELD(sourceTotalCount),
      JSON_FIELD(waitSourceTotalCount),
      JSON_FIELD(discardSourceTotalCount),
      JSON_FIELD(usingSourceTotalCount),
      JSON_FIELD(historyUseSourceTotalCount),
  };
  WriteFields(kFields, stat, message);
  base::ListValue list;
  for (const zenmo_p2p::PlaySourceItem& item : sources) list.Append(SourceOf(item));
  message->Set("sourceList", std::move(list));
}

}  // namespace transfer
