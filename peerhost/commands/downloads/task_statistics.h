// The statistics of downloads: those that a host asks for, and the report of each one that
// has finished.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class TaskStatistics final : public Topic {
 public:
  using Topic::Topic;

  // Needs a whole "hash" and a "serialID".
  void QueryTaskSourceStat(const Request& request);
  // Without a "serialID" the engine's records are discarded.
  void TakeCloudRequestInfos(const Request& request);

  // These answer under their own "type", and not at all when there is no such task. A "hash"
  // that is too short is filled with zeros.
  void QueryTaskMusicInfo(const Request& request);
  void ReportTaskDownloadStat(const Request& request);
  void ReportTaskResultStat(const Request& request);
  void ReportTaskPlayStat(const Request& request);

  void SendDownloadReport(const zenmo_p2p::TP2PStat& stat);

 private:
  template <class Record>
  void SendStatReply(const Request& request, TC type, void (IP2P::*fill)(int32_t, Record*),
                     void (*write)(const Record&, base::DictionaryValue*));
};

}  // namespace transfer
