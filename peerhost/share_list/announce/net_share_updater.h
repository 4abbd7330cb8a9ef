// Keeps the servers informed of the shared songs: every 30 minutes it hands those to its hash
// updater whose last announcement is 12 hours old or older.
//
// It notes the times in its own copy of the list only, so each load announces anew. A file that
// has changed or gone stays out until the next load.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "nettrans/include/network.h"
#include "peerhost/share_list/announce/hash_updater.h"
#include "platform/base/timer.h"

// Held by a shared_ptr, and called on one loop. A thread of the core may be the last to hold it,
// so its owner unloads it first, keeps the network object, and stops that before letting go of it.
class NetShareUpdater : public std::enable_shared_from_this<NetShareUpdater> {
 public:
  explicit NetShareUpdater(const SharingWaits& waits);
  ~NetShareUpdater();

  // Once. Nothing is sent before.
  void Start(scoped_refptr<INetwork> network);
  core::HashUpdater& hash_updater() { return *hash_updater_; }

  // In place of the list before. The first check comes a whole period later.
  void Load(std::vector<ShareFile> files);
  // Ends the checks. A batch that is under way is still sent again.
  void Unload();

 private:
  void CheckShareFileUpdate();

  static void DispatchReply(void* context, int32_t command_id, uint64_t serial,
                            zenmo::NetworkError result, const uint8_t* data, int32_t length);
  // On the hash updater's thread.
  void SendCommand(int32_t filter_id, int32_t command_id, core::HashUpdater::Bytes data,
                   int32_t timeout_ms, int32_t attempt_index);
  uint32_t GetServerTime();

  const base::TimeDelta between_checks_;
  std::vector<ShareFile> files_;
  base::Timer timer_;

  scoped_refptr<INetwork> network_;
  void* context_ = nullptr;
  std::map<int32_t, core::HashUpdater::ReplyHandler> reply_handlers_;  // fixed after Start
  const std::shared_ptr<core::HashUpdater> hash_updater_;  // last, since its thread calls here
};
