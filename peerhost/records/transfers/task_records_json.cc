#include "peerhost/records/transfers/task_records_json.h"

#include "peerhost/records/transfers/field_table.h"
#include "platform/base/numbers.h"

namespace transfer {

void WriteTaskInfo(const zenmo_p2p::TaskState& state, base::DictionaryValue* message) {
  using Record = zenmo_p2p::TaskState;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(fileName), JSON_FIELD(fileID), JSON_FIELD(fileSize),
      JSON_FIELD(downType), JSON_FIELD(status),
  };
  base::DictionaryValue task = ToObject(kFields, state);
  task.SetString("hash", base::HexEncode(state.hash.a, sizeof(state.hash.a)));
  base::ListValue info;
  info.Append(std::move(task));
  message->Set("info", std::move(info));
}

void WriteSourceStat(const zenmo_p2p::TaskSourceStat& stat, base::DictionaryValue* message) {
  using Record = zenmo_p2p::TaskSourceStat;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(seaFileCount), JSON_FIELD(seaFileTimeout), JSON_FIELD(srcTotal),
      JSON_FIELD(srcValid),     JSON_FIELD(srcHasDownload),
  };
  WriteFields(kFields, stat, message);
}

void WriteMusicInfo(const zenmo_p2p::TaskMusicInfo& info, base::DictionaryValue* message) {
  using Record = zenmo_p2p::TaskMusicInfo;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(isp),        JSON_FIELD(hash),    JSON_FIELD(musicName),
      JSON_FIELD(fileSource), JSON_FIELD(bitRate), JSON_FIELD(cloudBufferFlag),
  };
  WriteFields(kFields, info, message);
}

void WriteCloudRequests(const std::vector<zenmo_p2p::CloudRequestInfo>& requests,
                        base::DictionaryValue* message) {
  using Record = zenmo_p2p::CloudRequestInfo;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(type),
      JSON_FIELD(requestUrl),
      JSON_FIELD(finalUrl),
      JSON_FIELD(finalHost),
      JSON_FIELD(responseCode),
      JSON_FIELD(failedFromStream),
      JSON_FIELD(failedFromStreamValid),
      JSON_FIELD(errorCode),
      JSON_FIELD(requestTime),
      JSON_FIELD(userID),
  };
  message->Set("info", ToList(kFields, requests));
}

}  // namespace transfer
