// The uploader. It keeps the queue, but speaks no upload protocol: a task that may run fails.
//
// Any thread may call. What becomes of a task is decided within the call, and told afterwards
// on the thread "Uploader". While the system refuses that thread, nothing is told.
#pragma once

#include <mutex>

#include "common/unknown.h"
#include "nettrans/file_transport/upload/upload_queue.h"
#include "nettrans/include/network.h"
#include "nettrans/include/uploader.h"
#include "platform/base/at_exit.h"
#include "platform/base/thread.h"

namespace zenmo_p2p {

class UploaderInstance : public zenmo::Implements<IUploader> {
 public:
  // The network object may be null.
  UploaderInstance(INetwork* network, std::string machine_id);
  ~UploaderInstance() override;

  // The server that was picked; empty for none.
  std::string upload_url() const;

  bool Enable() override;
  void CancelAll() override;
  void SetUploadUrls(const std::vector<std::string>& urls) override;
  void AddTask(int64_t session_id, const Hash& hash, const wchar_t* path, int32_t user_id,
               int32_t reserved) override;
  void RemoveTask(int64_t session_id, const Hash& hash) override;
  void PauseTask(int64_t session_id, const Hash& hash) override;
  void ResumeTask(int64_t session_id, const Hash& hash) override;
  void PauseSession(int64_t session_id) override;
  void ResumeSession(int64_t session_id) override;
  void QueryUploadFileInfo(int64_t serial_id, const Hash& hash, int32_t user_id) override;
  void GetTimeStat(UploadTimeStat* stat) override;
  void ResetTimeStat() override;
  void SetUploadNotifyCallback(std::function<void(const UploadNotifyInfo&)> notify) override;
  void SetFileInfoCallback(std::function<void(const UploadFileInfo&)> answer) override;

 private:
  // Under the lock.
  void RunTasksLocked();
  void PostLocked(const base::Closure& task);

  // On the thread.
  void Notify(const UploadNotifyInfo& info);
  void AnswerQuery(const UploadFileInfo& info);

  const base::AtExitGuard at_exit_;
  const scoped_refptr<INetwork> network_;
  const std::string machine_id_;

  mutable std::mutex mutex_;
  bool enabled_ = false;
  UploadQueue queue_;
  std::vector<std::string> urls_;
  std::string url_;
  UploadTimeStat counters_;
  std::function<void(const UploadNotifyInfo&)> notify_callback_;
  std::function<void(const UploadFileInfo&)> file_info_callback_;
  base::Thread thread_{"Uploader"};
  // Kept apart, since a callback may post while the destructor stops the thread.
  scoped_refptr<base::SequencedTaskRunner> runner_;
};

}  // namespace zenmo_p2p
