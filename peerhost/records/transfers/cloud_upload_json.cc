#include "peerhost/records/transfers/cloud_upload_json.h"

#include <algorithm>

#include "peerhost/records/json_fields.h"
#include "peerhost/records/transfers/field_table.h"

namespace transfer {

void WriteUploadNotify(const zenmo_p2p::UploadNotifyInfo& info, base::DictionaryValue* message) {
  using Record = zenmo_p2p::UploadNotifyInfo;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(sessionID), JSON_FIELD(userID), JSON_FIELD(finished),
      JSON_FIELD(paused),    JSON_FIELD(result), JSON_FIELD(fileSize),
      JSON_FIELD(sentSize),  JSON_FIELD(speed),  JSON_FIELD(estimatedTime),
  };
  WriteFields(kFields, info, message);
  SetHashField(message, "hash", info.hash);
  message->SetString("error", std::wstring_view(info.error, std::ranges::find(info.error, L'\0')));
}

void WriteUploadFileInfo(const zenmo_p2p::UploadFileInfo& info, base::DictionaryValue* message) {
  using Record = zenmo_p2p::UploadFileInfo;
  static constexpr Field<Record> kFields[] = {
      JSON_FIELD(serialID), JSON_FIELD(userID),   JSON_FIELD(result),
      JSON_FIELD(error),    JSON_FIELD(htmlCode), JSON_FIELD(flashURL),
  };
  WriteFields(kFields, info, message);
  SetHashField(message, "hash", info.hash);
}

}  // namespace transfer
