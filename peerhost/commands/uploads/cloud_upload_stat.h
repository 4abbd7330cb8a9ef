// The report of the uploader's counters, which a timer sends and each finished upload.
#pragma once

#include "peerhost/commands/session_context.h"

namespace transfer {

// Doesn't clear them. Nothing without an uploader.
void SendCloudUploadStat(SessionContext& session);

}  // namespace transfer
