#include "peerhost/commands/downloads/task_statistics.h"

#include <vector>

#include "peerhost/records/json_fields.h"
#include "peerhost/records/transfers/download_report_json.h"
#include "peerhost/records/transfers/download_stat_json.h"
#include "peerhost/records/transfers/play_stat_json.h"
#include "peerhost/records/transfers/task_records_json.h"

namespace transfer {

void TaskStatistics::QueryTaskSourceStat(const Request& request) {
  const auto hash = request.Hash();
  OptionalMessage reply = MakeReply(request);
  if (!hash || !reply) return;
  zenmo_p2p::TaskSourceStat stat;
  reply->SetBoolean("result", p2p().GetTaskSourceStat(p2p().FindTaskByHash(*hash), &stat));
  WriteSourceStat(stat, &*reply);
  session().SendTransportControl(std::move(reply));
}

void TaskStatistics::TakeCloudRequestInfos(const Request& request) {
  std::vector<zenmo_p2p::CloudRequestInfo> requests;
  p2p().TakeCloudRequestInfos(&requests);
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  WriteCloudRequests(requests, &*reply);
  session().SendTransportControl(std::move(reply));
}

template <class Record>
void TaskStatistics::SendStatReply(const Request& request, TC type,
                                   void (IP2P::*fill)(int32_t, Record*),
                                   void (*write)(const Record&, base::DictionaryValue*)) {
  const int32_t task = p2p().FindTaskByHash(request.PaddedHash());
  if (task == IP2P::kNoTask) return;
  Record record;
  (p2p().*fill)(task, &record);
  base::DictionaryValue reply = NewMessage(type);
  write(record, &reply);
  session().SendTransportControl(std::move(reply));
}

void TaskStatistics::QueryTaskMusicInfo(const Request& request) {
  SendStatReply(request, TC::kTaskMusicInfo, &IP2P::SetTaskMusicInfo, &WriteMusicInfo);
}

void TaskStatistics::ReportTaskDownloadStat(const Request& request) {
  SendStatReply(request, TC::kTaskDownloadStat, &IP2P::GetTaskDownloadStat, &WriteDownloadStat);
}

void TaskStatistics::ReportTaskResultStat(const Request& request) {
  SendStatReply(request, TC::kTaskResultStat, &IP2P::GetTaskResultStat, &WriteResultStat);
}

void TaskStatistics::ReportTaskPlayStat(const Request& request) {
  const base::MD5Digest hash = request.PaddedHash();
  const int32_t count = p2p().GetTaskPlayStat(nullptr, hash, 0);
  if (count < 0) return;

  // Sources may come and go between the two calls: the first count stands.
  std::vector<zenmo_p2p::PlaySourceItem> sources(count);
  zenmo_p2p::TaskPlayStat stat;
  stat.items = sources.empty() ? nullptr : sources.data();
  stat.itemCapacity = count;
  p2p().GetTaskPlayStat(&stat, hash, request.Int64("secondBufStartTime").value_or(0));

  base::DictionaryValue reply = NewMessage(TC::kTaskPlayStat);
  reply.SetInteger("sendOccasion", request.Integer("sendOccasion"));
  SetHashField(&reply, "hash", hash);
  for (const char* time : {"playStartTime", "downloadStartTime"}) {
    SetInt64Field(&reply, time, request.Int64(time).value_or(0));
  }
  WritePlayStat(stat, sources, &reply);
  session().SendTransportControl(std::move(reply));
}

void TaskStatistics::SendDownloadReport(const zenmo_p2p::TP2PStat& stat) {
  base::DictionaryValue message = NewMessage(TC::kDownloadReport);
  WriteDownloadReport(stat, &message);
  session().SendTransportControl(std::move(message));
}

}  // namespace transfer
