// Hands the host the keys of encrypted files. A key is never logged.
#pragma once

#include <vector>

#include "peerhost/commands/topic.h"

namespace transfer {

class KeyCommands final : public Topic {
 public:
  using Topic::Topic;

  // The key with that "keyid" or, without one above 0, the key for new files. For a key that
  // isn't at hand nothing is sent now: the key manager asks for it, and tells every session.
  void QueryKey(const Request& request);

  // A success needs an id above 0 and bytes; a failure is always sent.
  void SendKeyInfo(int32_t key_id, bool succeeded, const std::vector<uint8_t>& key, bool allocated);
};

}  // namespace transfer
