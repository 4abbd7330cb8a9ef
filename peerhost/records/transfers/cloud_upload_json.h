// What the uploader tells, as members of a message. Hashes are Base64.
#pragma once

#include "nettrans/include/p2p_records/upload_records.h"
#include "platform/base/values.h"

namespace transfer {

void WriteUploadNotify(const zenmo_p2p::UploadNotifyInfo& info, base::DictionaryValue* message);
void WriteUploadFileInfo(const zenmo_p2p::UploadFileInfo& info, base::DictionaryValue* message);

}  // namespace transfer
