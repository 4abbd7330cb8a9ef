/*
 * Goes through its list of shared files on a timer, hands those that are due to the hash updater,
 * and links that updater to the network in both directions. Start has to come first, since it
 * supplies the network and the reply handlers. Commands leave through SendCommand on the updater's
 * thread, and answers come in through the static DispatchReply, which finds the handler by command
 * id. The timer and the file list play no part in that exchange.
 */
#include "peerhost/share_list/announce/net_share_updater.h"

#include "peerhost/core/weak_context.h"

namespace {

using Context = transfer::WeakContext<NetShareUpdater>;

constexpr base::TimeDelta kBetweenAnnouncements = base::TimeDelta::FromHours(12);

}  // namespace

NetShareUpdater::NetShareUpdater(const SharingWaits& waits)
    : between_checks_(waits.between_checks),
      hash_updater_(
          std::make_shared<core::HashUpdater>(base::NewThreadTaskRunner("HashUpdater"), waits)) {}

NetShareUpdater::~NetShareUpdater() {
  // Before Start the map is empty, so the missing network isn't touched. Each removal names the
  // same function and context as its registration did.
  for (const auto& [command_id, handler] : reply_handlers_) {
    network_->RemoveReplyObserver(command_id, &DispatchReply, context_);
  }
}

void NetShareUpdater::Start(scoped_refptr<INetwork> network) {
  // Set before the bindings below, one of which takes the bare pointer at once.
  network_ = std::move(network);
  hash_updater_->set_servers({.send = base::Bind(&NetShareUpdater::SendCommand, this),
                              .count = base::Bind(&INetwork::GetServerCount, network_.get()),
                              .time = base::Bind(&NetShareUpdater::GetServerTime, this)});
  // The core's threads read the map without a lock, so it is complete before they know of it.
  hash_updater_->RegisterReplyHandlers([this](int32_t command_id, auto handler) {
    reply_handlers_[command_id] = std::move(handler);
  });
  // Needs a shared_ptr that already holds this object, so it can't be done in the constructor. All
  // handlers share the one context.
  context_ = Context::Make(weak_from_this());
  for (const auto& [command_id, handler] : reply_handlers_) {
    network_->AddReplyObserver(command_id, &DispatchReply, context_);
  }
}

void NetShareUpdater::Load(std::vector<ShareFile> files) {
  files_ = std::move(files);
  timer_.Start(FROM_HERE, between_checks_, [this] { CheckShareFileUpdate(); });
}

void NetShareUpdater::Unload() {
  timer_.Stop();
  files_ = std::vector<ShareFile>();  // frees their memory
}

void NetShareUpdater::CheckShareFileUpdate() {
  // In seconds: the database may hold any number.
  const int64_t now = base::Time::Now().ToTimeT();
  // With now at 1,000,000 the limit is 956,800: a file announced at 956,800 is due, one at 956,801
  // is not. Subtracting from the clock instead of adding to the stored time keeps an extreme
  // stored value from overflowing.
  const int64_t due_until = now - kBetweenAnnouncements.InSeconds();
  bool any_announced = false;
  for (ShareFile& file : files_) {
    if (file.last_write_time == 0 || file.file_hash_update_time > due_until) continue;
    if (!IsFileUnchanged(file.file_name, file.last_write_time)) {
      // Zero marks the file as out, and the test above then skips it at each later check without
      // looking at the disk.
      file.last_write_time = 0;
      continue;
    }
    hash_updater_->Add(file);
    // Noted even if Add left the song out, for instance because its drive isn't fixed, so such a
    // file is tried again after 12 hours and not at the next check.
    file.file_hash_update_time = now;
    any_announced = true;
  }
  // Once after the loop, so that songs fill their groups before the partly filled ones are sent.
  if (any_announced) hash_updater_->Flush();
}

void NetShareUpdater::DispatchReply(void* context, int32_t command_id, uint64_t,
                                    zenmo::NetworkError result, const uint8_t* data,
                                    int32_t length) {
  // The network holds a plain pointer. Locking it yields null if the updater is gone, and
  // otherwise keeps it alive until the handler returns.
  const std::shared_ptr<NetShareUpdater> updater = Context::Lock(context);
  if (!updater) return;
  const auto found = updater->reply_handlers_.find(command_id);
  if (found == updater->reply_handlers_.end()) return;
  found->second(command_id, result, core::HashUpdater::Bytes(data, length));
}

// Each send gets a new serial number, a repeated one too. Answers are matched by the batch id
// within the data, not by this serial.
void NetShareUpdater::SendCommand(int32_t filter_id, int32_t command_id,
                                  core::HashUpdater::Bytes data, int32_t timeout_ms,
                                  int32_t attempt_index) {
  // A failure looks like a lost answer, and the batch is sent again.
  network_->SendCommandWithSerial(filter_id, command_id, data.data(),
                                  static_cast<int32_t>(data.size()), network_->NewSerialID(),
                                  timeout_ms, attempt_index);
}

uint32_t NetShareUpdater::GetServerTime() {
  const uint32_t time = network_->GetServerTime();
  // Zero counts as no time known. The local clock then steps in, counted from the same start.
  return time != 0 ? time : core::SecondsSince2000();
}
