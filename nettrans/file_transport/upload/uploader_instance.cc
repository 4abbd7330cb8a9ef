#include "nettrans/file_transport/upload/uploader_instance.h"

#include <algorithm>

#include "nettrans/file_transport/locked_exchange.h"
#include "platform/base/numbers.h"

namespace zenmo_p2p {
namespace {

constexpr wchar_t kNotSupported[] = L"Uploading is not supported";

UploadNotifyInfo Failed(const UploadTask& task) {
  UploadNotifyInfo info{.sessionID = task.session_id,
                        .hash = task.hash,
                        .userID = task.user_id,
                        .finished = true,
                        .result = E_NOTIMPL};
  std::ranges::copy(kNotSupported, info.error);
  return info;
}

UploadNotifyInfo Cancelled(const UploadTask& task) {
  return {.sessionID = task.session_id, .hash = task.hash, .userID = task.user_id, .paused = true};
}

}  // namespace

UploaderInstance::UploaderInstance(INetwork* network, std::string machine_id)
    : network_(network), machine_id_(std::move(machine_id)) {}

// The last callbacks run while the whole object still stands.
UploaderInstance::~UploaderInstance() { thread_.Stop(); }

std::string UploaderInstance::upload_url() const {
  std::lock_guard hold(mutex_);
  return url_;
}

bool UploaderInstance::Enable() {
  std::lock_guard hold(mutex_);
  enabled_ = true;
  RunTasksLocked();
  return true;
}

void UploaderInstance::CancelAll() {
  std::lock_guard hold(mutex_);
  enabled_ = false;
  for (const UploadTask& task : queue_.TakeAll()) {
    PostLocked([this, task] { Notify(Cancelled(task)); });
  }
}

void UploaderInstance::SetUploadUrls(const std::vector<std::string>& urls) {
  std::lock_guard hold(mutex_);
  urls_ = urls;
  url_ = urls_.empty() ? "" : urls_[base::RandInt(0, static_cast<int>(urls_.size()) - 1)];
}

void UploaderInstance::AddTask(int64_t session_id, const Hash& hash, const wchar_t*,
                               int32_t user_id, int32_t) {
  std::lock_guard hold(mutex_);
  queue_.Add({session_id, hash, user_id});
  RunTasksLocked();
}

void UploaderInstance::RemoveTask(int64_t session_id, const Hash& hash) {
  std::lock_guard hold(mutex_);
  queue_.Remove(session_id, hash);
}

void UploaderInstance::PauseTask(int64_t session_id, const Hash& hash) {
  std::lock_guard hold(mutex_);
  queue_.SetTaskPaused(session_id, hash, true);
}

void UploaderInstance::ResumeTask(int64_t session_id, const Hash& hash) {
  std::lock_guard hold(mutex_);
  queue_.SetTaskPaused(session_id, hash, false);
  RunTasksLocked();
}

void UploaderInstance::PauseSession(int64_t session_id) {
  std::lock_guard hold(mutex_);
  queue_.SetSessionPaused(session_id, true);
}

void UploaderInstance::ResumeSession(int64_t session_id) {
  std::lock_guard hold(mutex_);
  queue_.SetSessionPaused(session_id, false);
  RunTasksLocked();
}

void UploaderInstance::QueryUploadFileInfo(int64_t serial_id, const Hash& hash, int32_t user_id) {
  const UploadFileInfo info{.serialID = serial_id,
                            .userID = user_id,
                            .hash = hash,
                            .result = E_NOTIMPL,
                            .error = kNotSupported};
  std::lock_guard hold(mutex_);
  PostLocked([this, info] { AnswerQuery(info); });
}

void UploaderInstance::GetTimeStat(UploadTimeStat* stat) {
  std::lock_guard hold(mutex_);
  if (stat) *stat = counters_;
}

void UploaderInstance::ResetTimeStat() { LockedExchange(mutex_, counters_, {}); }

void UploaderInstance::SetUploadNotifyCallback(
    std::function<void(const UploadNotifyInfo&)> notify) {
  LockedExchange(mutex_, notify_callback_, std::move(notify));
}

void UploaderInstance::SetFileInfoCallback(std::function<void(const UploadFileInfo&)> answer) {
  LockedExchange(mutex_, file_info_callback_, std::move(answer));
}

void UploaderInstance::RunTasksLocked() {
  if (!enabled_) return;
  for (const UploadTask& task : queue_.TakeUnpaused()) {
    PostLocked([this, task] { Notify(Failed(task)); });
  }
}

void UploaderInstance::PostLocked(const base::Closure& task) {
  if (!runner_ && thread_.Start()) runner_ = thread_.task_runner();
  if (runner_) runner_->PostTask(FROM_HERE, task);
}

void UploaderInstance::Notify(const UploadNotifyInfo& info) {
  std::unique_lock hold(mutex_);
  if (FAILED(info.result)) ++counters_.uploadFileFailedCount;
  const auto callback = notify_callback_;
  hold.unlock();
  if (callback) callback(info);
}

void UploaderInstance::AnswerQuery(const UploadFileInfo& info) {
  std::unique_lock hold(mutex_);
  ++counters_.queryUploadInfoCount;
  ++counters_.queryUploadInfoFailedCount;
  const auto callback = file_info_callback_;
  hold.unlock();
  if (callback) callback(info);
}

}  // namespace zenmo_p2p
