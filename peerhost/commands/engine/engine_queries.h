// What a host asks the download engine, and the settings that it hands over one by one.
//
// Only a request with a "serialID" is answered. A "hash" that is too short is filled with zeros.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class EngineQueries final : public Topic {
 public:
  using Topic::Topic;

  void ReportDownloadTimes(const Request& request);
  // Calls the engine even without a "serialID".
  void ReportUploadTimeStat(const Request& request);

  // Of the task with that "hash".
  void ReportCloudDownStat(const Request& request);
  void ReportTaskCloudFlag(const Request& request);
  void ReportTaskSourceCounts(const Request& request);
  void ReportWanSourceCount(const Request& request);

  void SetSourceCountLimit(const Request& request);
  void SetP2PEnabled(const Request& request);
  void SetAreaCode(const Request& request);
  // For the engine and the key manager, whichever is there.
  void SetUserInfo(const Request& request);
};

}  // namespace transfer
