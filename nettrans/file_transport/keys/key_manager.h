// What stands behind the key-manager object. It knows when keys are to be asked for, but not
// what a request or a reply looks like: each request fails at once, and it never holds a key.
//
// Any thread may call. The callback runs on the caller's thread, without the lock.
#pragma once

#include <mutex>

#include "nettrans/file_transport/keys/key_request_pacing.h"
#include "nettrans/include/key_manager.h"

namespace zenmo_p2p {

class KeyManager {
 public:
  static constexpr int32_t kKeyCommand = 162;

  // Ignores every reply. It never touches its context: a reply may come after the manager's end.
  static void ParseKeyReply(void* context, int32_t command_id, uint64_t serial,
                            zenmo::NetworkError result, const uint8_t* data, int32_t length) {}

  void SetKeyRequestSender(KeyRequestSender sender);
  void SetKeyReceivedCallback(KeyReceivedFn received);

  // Each may start the prefetch.
  void SetUserId(uint32_t user_id);
  void SetClientVersion(int32_t version);
  void SetSuspended(bool suspended);

  KeyRecord GetKeys();
  std::vector<uint8_t> GetKey(int32_t key_id);

 private:
  void CheckPrefetch();
  // Lets go of the lock, and tells the callback.
  void FailRequest(std::unique_lock<std::mutex> hold, int32_t key_id, bool allocated);

  std::mutex mutex_;
  KeyRequestSender sender_;
  KeyReceivedFn received_;
  uint32_t user_id_ = 0;
  int32_t client_version_ = 0;
  bool suspended_ = false;
  bool prefetched_ = false;
  KeyRequestPacing pacing_;
};

}  // namespace zenmo_p2p
