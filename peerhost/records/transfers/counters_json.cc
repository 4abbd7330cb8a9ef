#include "peerhost/records/transfers/counters_json.h"

#include "peerhost/records/transfers/field_table.h"

namespace transfer {

void WriteCounters(const MusicCdnStat& stat, base::DictionaryValue* message) {
  using Record = MusicCdnStat;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(cloudBufDownCount),
      JSON_FIELD(cloudFileDownCount),
      JSON_FIELD(cloudDownKBCount),
  };
  WriteFields(kFields, stat, message);
}

void WriteCounters(const zenmo_p2p::SpeedStat& stat, base::DictionaryValue* message) {
  using Record = zenmo_p2p::SpeedStat;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(hasFlagCount),      JSON_FIELD(noHasFlagCount),
      JSON_FIELD(cloudDownByte),     JSON_FIELD(cloudReqCount),
      JSON_FIELD(p2pDownByte),       JSON_FIELD(cloudReqFailedCount),
      JSON_FIELD(queryDownUrlCount), JSON_FIELD(queryDownUrlFailedCount),
  };
  WriteFields(kFields, stat, message);
}

void WriteCounters(const zenmo_p2p::UploadTimeStat& stat, base::DictionaryValue* message) {
  using Record = zenmo_p2p::UploadTimeStat;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(uploadFileSucCount),
      JSON_FIELD(uploadFileFailedCount),
      JSON_FIELD(uploadCount),
      JSON_FIELD(uploadFailedCount),
      JSON_FIELD(queryUrlCount),
      JSON_FIELD(queryUrlFailedCount),
      JSON_FIELD(queryUploadInfoCount),
      JSON_FIELD(queryUploadInfoFailedCount),
      JSON_FIELD(realUploadFileCount),
      JSON_FIELD(realUploadFileSucCount),
      JSON_FIELD(realUploadFileFailedCount),
  };
  WriteFields(kFields, stat, message);
}

}  // namespace transfer
