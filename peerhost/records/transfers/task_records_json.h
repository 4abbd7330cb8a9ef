// The small answers about download tasks, as members of a message.
#pragma once

#include <vector>

#include "nettrans/include/p2p_records/engine_records.h"
#include "nettrans/include/p2p_records/task_records.h"
#include "platform/base/values.h"

namespace transfer {

// "info": a list of one object, whose "hash" is hexadecimal and whose "fileSize" is text.
void WriteTaskInfo(const zenmo_p2p::TaskState& state, base::DictionaryValue* message);
void WriteSourceStat(const zenmo_p2p::TaskSourceStat& stat, base::DictionaryValue* message);
void WriteMusicInfo(const zenmo_p2p::TaskMusicInfo& info, base::DictionaryValue* message);
// "info": a list with an object for each.
void WriteCloudRequests(const std::vector<zenmo_p2p::CloudRequestInfo>& requests,
                        base::DictionaryValue* message);

}  // namespace transfer
