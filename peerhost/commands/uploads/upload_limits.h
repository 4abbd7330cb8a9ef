// What the download engine may upload to peers, and what it has uploaded.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class UploadLimits final : public Topic {
 public:
  using Topic::Topic;

  void SetUploadBandLimit(const Request& request);
  void SetUploadChannelCount(const Request& request);
  // Begins a new count; without a "serialID" it does nothing.
  void ReportUploadStatistics(const Request& request);
};

}  // namespace transfer
