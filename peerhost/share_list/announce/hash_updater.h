// Announces songs to the servers in batches, each to the server that its hashes belong to.
//
// A batch without an answer is sent once more, and then dropped.
// Songs that don't lie on a fixed drive are left out.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "nettrans/include/network_error.h"
#include "peerhost/share_list/announce/announcement.h"
#include "peerhost/share_list/announce/fixed_drives.h"
#include "peerhost/share_list/sharing_waits.h"
#include "platform/base/task_runner.h"

namespace core {

// Held by a shared_ptr, which its own thread never takes. It sends on that thread; the others may
// call at any time, except that the callables are set before the first file is added.
class HashUpdater : public std::enable_shared_from_this<HashUpdater> {
 public:
  using Bytes = std::span<const uint8_t>;
  using ReplyHandler = std::function<void(int32_t command_id, zenmo::NetworkError, Bytes)>;
  // The ids of files, each with what the server said of it.
  using Results = std::vector<std::pair<int32_t, int32_t>>;

  // Its way to the network.
  struct Servers {
    std::function<void(int32_t filter_id, int32_t command_id, Bytes, int32_t timeout_ms,
                       int32_t attempt_index)>
        send = [](auto...) {};
    // While it tells none, the last count stands, 12 at first.
    std::function<int32_t(int32_t command_id)> count = [](int32_t) { return 0; };
    std::function<uint32_t()> time = [] { return SecondsSince2000(); };
  };

  // Without a thread it sends nothing.
  HashUpdater(scoped_refptr<base::SequencedTaskRunner> thread, const SharingWaits& waits);
  ~HashUpdater();

  // Only the first call counts.
  void RegisterReplyHandlers(const std::function<void(int32_t command_id, ReplyHandler)>& add);
  void set_servers(Servers servers) { servers_ = std::move(servers); }
  // Called on the thread that brought the answer. Nothing in the service needs it.
  void set_result_callback(std::function<void(const Results&)> callback) {
    result_callback_ = std::move(callback);
  }
  void SetUser(uint32_t user_id, uint16_t client_tag);

  // The file waits in the group of its server. One that finds its group full sends that off.
  void Add(const ShareFile& file);
  // Sends all groups.
  void Flush();

 private:
  struct HashBatch {
    int32_t server_slot;
    std::vector<HashItem> items;
    base::TimeTicks last_send = base::TimeTicks::Now();
    int sends_left = 2;
  };

  int32_t GetServerCount();
  // With the lock. Leaves the group empty.
  void MakeBatch(int32_t slot, std::vector<HashItem>* group);

  // On its thread.
  void FlushGroups();
  void Update(int32_t batch_id);
  void UpdateTimeoutDiscover();
  void Post(const tracked_objects::Location& from_here, const base::Closure& task,
            base::TimeDelta delay = {});

  void OnReply(int32_t command_id, zenmo::NetworkError result, Bytes answer);
  void OnHashUpdaterCallback(Bytes answer);
  void OnSingleHashReply(Bytes answer);

  const scoped_refptr<base::SequencedTaskRunner> thread_;
  const SharingWaits waits_;
  bool registered_ = false;
  Servers servers_;
  std::function<void(const Results&)> result_callback_ = [](const Results&) {};
  std::atomic<int32_t> server_count_{12};
  FixedDrives drives_;

  std::mutex mutex_;  // for all below
  uint32_t user_id_ = 0;
  uint16_t client_tag_ = 7250;
  int32_t last_batch_id_ = 1024;
  std::map<int32_t, std::vector<HashItem>> groups_;  // by server slot
  std::map<int32_t, HashBatch> batches_;             // by id
};

}  // namespace core
