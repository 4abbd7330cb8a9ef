// A host's part in the core's question where a song lies on disk.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class LocalFileCheck final : public Topic {
 public:
  using Topic::Topic;

  void SetObserveLocalFiles(const Request& request);
  // Passes the question on. False, without a message, unless the host observes local files.
  bool RequestLocalFileCheck(const base::MD5Digest& hash);
  // "path" and "size" count only when "exists" is true.
  void AnswerLocalFileCheck(const Request& request);

 private:
  bool observe_local_files_ = false;
};

}  // namespace transfer
