/*
 * Collects songs in one group per server slot, turns groups into numbered batches, and sends these
 * on its own thread until they are answered or given up. Add makes a batch when a group is full,
 * and Flush makes them of the rest and starts the checks for overdue answers. A reply takes its
 * batch out of the map, which is also what ends the resending. Groups, batches and the user's data
 * share one mutex, which is released before calls to the network or to the result callback.
 */
#include "peerhost/share_list/announce/hash_updater.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "common/memory_reader.h"
#include "platform/base/logging.h"
#include "platform/base/thread.h"

#define LOG_STEP LOG(INFO) << base::CurrentThreadName() << " HashUpdater::"

namespace core {

HashUpdater::HashUpdater(scoped_refptr<base::SequencedTaskRunner> thread, const SharingWaits& waits)
    : thread_(std::move(thread)), waits_(waits) {}

HashUpdater::~HashUpdater() {
  // Posted tasks hold a bare pointer to this object, so the thread has to stop before the members
  // go.
  if (thread_) thread_->Stop();
}

void HashUpdater::RegisterReplyHandlers(const std::function<void(int32_t, ReplyHandler)>& add) {
  if (std::exchange(registered_, true)) return;
  // Whoever keeps the handler doesn't keep the updater alive. The lock holds it for the length of
  // one call, and a reply that comes too late does nothing.
  const auto handler = [weak = weak_from_this()](int32_t id, zenmo::NetworkError result,
                                                 Bytes answer) {
    if (const auto updater = weak.lock()) updater->OnReply(id, result, answer);
  };
  add(kBatchCode, handler);
  add(kSingleAnswerCode, handler);
}

void HashUpdater::SetUser(uint32_t user_id, uint16_t client_tag) {
  std::lock_guard hold(mutex_);
  user_id_ = user_id;
  client_tag_ = client_tag;
}

void HashUpdater::Add(const ShareFile& file) {
  if (!drives_.IsOnFixedDrive(base::FilePath(file.file_name))) return;
  // The sum of the digest's bytes picks the server, so a song keeps its slot while the count is
  // the same: a sum of 2000 with 12 servers gives slot 8. The count is never 0, as GetServerCount
  // takes over positive values only.
  const int32_t slot =
      std::accumulate(std::begin(file.md5.a), std::end(file.md5.a), 0) % GetServerCount();

  std::lock_guard hold(mutex_);
  std::vector<HashItem>& group = groups_[slot];
  // Looks through the waiting group only. A song that is already in a batch can be added again.
  if (std::ranges::find(group, file.id, &HashItem::id) != group.end()) {
    LOG_STEP << "Add: " << file.id;
    return;
  }
  // Emptied before the new song goes in: the 16th song sends off the first 15 and starts the next
  // group.
  if (group.size() == kMostItemsInABatch) MakeBatch(slot, &group);
  group.emplace_back(file);
}

void HashUpdater::Flush() {
  Post(FROM_HERE, [this] { FlushGroups(); });
}

int32_t HashUpdater::GetServerCount() {
  if (const int32_t count = servers_.count(kAnnounceCommand); count > 0) server_count_ = count;
  return server_count_;
}

void HashUpdater::MakeBatch(int32_t slot, std::vector<HashItem>* group) {
  const int32_t id = ++last_batch_id_;
  // The batch's last_send begins as the time of its making, so one that still waits for its first
  // send isn't overdue at once.
  batches_.emplace(id, HashBatch{slot, std::exchange(*group, {})});
  Post(FROM_HERE, [this, id] { Update(id); });
}

void HashUpdater::FlushGroups() {
  LOG_STEP << "Flush";
  std::lock_guard hold(mutex_);
  for (auto& [slot, group] : groups_) {
    if (!group.empty()) MakeBatch(slot, &group);
  }
  // Planned even if no group had songs, because Add may have made batches and plans no check
  // itself. Without a Flush after it, those would not be sent again.
  Post(
      FROM_HERE, [this] { UpdateTimeoutDiscover(); }, waits_.between_resends);
}

void HashUpdater::Update(int32_t batch_id) {
  const uint32_t server_time = servers_.time();
  std::unique_lock hold(mutex_);
  const auto found = batches_.find(batch_id);
  if (found == batches_.end()) return;  // answered meanwhile
  HashBatch& batch = found->second;
  --batch.sends_left;
  LOG_STEP << "Update: " << batch_id << " Count: " << batch.items.size();
  const std::vector<uint8_t> request =
      WriteBatchRequest({user_id_, client_tag_, batch_id, server_time}, batch.items);
  batch.last_send = base::TimeTicks::Now();
  // Copied under the lock: once that is released, a reply may remove the batch, and the reference
  // with it. Sending without the lock lets OnReply take the mutex meanwhile.
  const int32_t slot = batch.server_slot;
  hold.unlock();
  servers_.send(slot, kAnnounceCommand, request, /*timeout_ms=*/-1, /*attempt_index=*/1);
}

void HashUpdater::UpdateTimeoutDiscover() {
  LOG_STEP << "UpdateTimeoutDiscover";
  const base::TimeTicks now = base::TimeTicks::Now();
  std::lock_guard hold(mutex_);
  std::erase_if(batches_, [&](const auto& entry) {
    const auto& [id, batch] = entry;
    // Two sends are allowed. An overdue batch with 1 left is posted to Update again, which brings
    // it to 0; if it is overdue once more, it is erased, and the result callback hears nothing of
    // it.
    if (now - batch.last_send < waits_.for_answer) return false;
    if (batch.sends_left <= 0) return true;
    Post(FROM_HERE, [this, id = id] { Update(id); });
    return false;
  });
  // The checks end when no batch is left, and the next Flush starts them again.
  if (batches_.empty()) return;
  Post(
      FROM_HERE, [this] { UpdateTimeoutDiscover(); }, waits_.between_resends);
}

void HashUpdater::Post(const tracked_objects::Location& from_here, const base::Closure& task,
                       base::TimeDelta delay) {
  if (thread_) thread_->PostDelayedTask(from_here, task, delay);
}

void HashUpdater::OnReply(int32_t command_id, zenmo::NetworkError result, Bytes answer) {
  // A failed or empty reply leaves its batch in the map, to be sent again or dropped by the
  // timeout.
  if (result != zenmo::NetworkError::kOk || answer.empty()) return;
  if (command_id == kBatchCode) OnHashUpdaterCallback(answer);
  if (command_id == kSingleAnswerCode) OnSingleHashReply(answer);
}

void HashUpdater::OnHashUpdaterCallback(Bytes answer) {
  zenmo::MemoryReader reader(answer.data(), answer.size());
  // Skips the two-byte code at the front.
  reader.set_position(2);
  const auto batch_id = reader.Read<int32_t>();
  std::unique_lock hold(mutex_);
  LOG_STEP << "OnHashUpdaterCallback: " << batch_id;
  // Taking the batch out under the lock makes a second answer to it find nothing, and the callback
  // then runs without the lock.
  const auto batch = batches_.extract(batch_id);
  hold.unlock();
  if (!batch) return;

  Results results;
  for (const HashItem& item : batch.mapped().items) {
    // The answer has no song ids, just values in the order of the request, so the items must keep
    // the order in which they were written.
    results.emplace_back(item.id, reader.Read<int32_t>());
  }
  result_callback_(results);
}

// This answer names its id itself, so no batch is looked up or removed.
void HashUpdater::OnSingleHashReply(Bytes answer) {
  zenmo::MemoryReader reader(answer.data(), answer.size());
  reader.set_position(2);
  const auto id = reader.Read<int32_t>();
  result_callback_({{id, reader.Read<int32_t>()}});
}

}  // namespace core
