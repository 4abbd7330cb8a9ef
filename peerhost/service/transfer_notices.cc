/*
 * Carries reports from the core's P2P object and uploader to the sessions, and asks the sessions
 * first when the core wants to know where a file lies. The constructor wraps each handler with
 * callbacks_.Make before registering it. Task events take a second path, through an observer that
 * is set while a shared subscription lives.
 */
#include "peerhost/service/transfer_notices.h"

#include <functional>

#include "common/unknown.h"
#include "peerhost/service/session_list.h"

namespace transfer {
namespace {

class TaskObserver final : public zenmo::Implements<IP2PObserver> {
 public:
  explicit TaskObserver(std::function<void(const zenmo_p2p::TaskState&)> changed)
      : changed_(std::move(changed)) {}

  void OnTaskEvent(const std::shared_ptr<const zenmo_p2p::TaskState>& state) override {
    // The handler takes a reference, so an event without a state ends here.
    if (state) changed_(*state);
  }
  void OnLowModeChanged(bool) override {}
  void OnSleepChanged(bool) override {}

 private:
  const std::function<void(const zenmo_p2p::TaskState&)> changed_;
};

}  // namespace

TransferNotices::TransferNotices(const NetworkCore* core, SessionList* sessions,
                                 scoped_refptr<base::SequencedTaskRunner> loop)
    : core_(*core), sessions_(*sessions), callbacks_(std::move(loop)) {
  // Takes a pointer to a session method. The record's type is settled by the callback slot it is
  // assigned to, so one lambda serves three kinds of notice.
  const auto to_sessions = [this](auto notice) {
    return callbacks_.Make([this, notice](const auto& record) { sessions_.Tell(notice, record); });
  };
  if (core_.p2p) {
    core_.p2p->SetStatCallback(to_sessions(&TaskStatistics::SendDownloadReport));
    core_.p2p->SetLocateFileCallback(
        callbacks_.Make(base::Bind(&TransferNotices::LocateFileCallback, this)));
  }
  if (core_.uploader) {
    core_.uploader->SetUploadNotifyCallback(to_sessions(&CloudUpload::SendCloudUploadNotify));
    core_.uploader->SetFileInfoCallback(to_sessions(&CloudUpload::SendCloudUploadFileInfo));
  }
}

std::shared_ptr<void> TransferNotices::SubscribeToTasks() {
  // Held weakly, so that the last caller to let go ends the subscription. Later callers share the
  // first one's handle, and without a P2P object the result is null.
  std::shared_ptr<void> subscription = subscription_.lock();
  if (subscription || !core_.p2p) return subscription;

  const auto observer =
      zenmo::Make<TaskObserver>(callbacks_.Make([this](const zenmo_p2p::TaskState& state) {
        sessions_.TellOpened(&TaskDetails::OnDownloadFileDetailCallback, state);
      }));
  core_.p2p->SetObserver(observer.get());
  // The handle doesn't own the P2P object: its deleter just takes the observer off.
  subscription.reset(core_.p2p.get(), [](IP2P* p2p) { p2p->SetObserver(nullptr); });
  subscription_ = subscription;
  return subscription;
}

void TransferNotices::LocateFileCallback(const base::MD5Digest& hash) {
  // True means that a session has taken the question, and the table then stays silent. This runs
  // as a callback of core_.p2p, so that is not null here.
  if (sessions_.AskAll(&LocalFileCheck::RequestLocalFileCheck, hash)) return;
  const SharedFileTable::Entry file = shared_files_.Locate(hash);
  core_.p2p->OnLocalFileChecked(hash, file.path, file.size, 0);
}

}  // namespace transfer
