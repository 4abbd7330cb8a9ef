// Uploads of the user's songs to the cloud.
//
// THIS LIBRARY'S OBJECT UPLOADS NOTHING, opens no file and sends nothing. It keeps the queue,
// and each task that may run fails at once: finished, with E_NOTIMPL and the error "Uploading
// is not supported". Questions about a file get the same answer.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "nettrans/include/p2p_records/upload_records.h"
#include "platform/win32/unknown.h"

// From any thread. The order of the operations is fixed. A task is named by its upload session
// and its hash, and waits while the uploader is off or the task is paused.
//
// All callbacks come from one thread of the uploader, in order and without its lock, so they
// may call back. The last release delivers what is due and joins that thread: it can't come
// from a callback, and no callback runs afterwards.
struct IUploader : IUnknown {
  using Hash = base::MD5Digest;

  // Switches it on; always true.
  virtual bool Enable() = 0;
  // Switches it off and empties the queue. Each task is notified as paused.
  virtual void CancelAll() = 0;
  // One of the servers is picked at random.
  virtual void SetUploadUrls(const std::vector<std::string>& urls) = 0;

  // Changes nothing for a task that is queued.
  virtual void AddTask(int64_t session_id, const Hash& hash, const wchar_t* path, int32_t user_id,
                       int32_t reserved) = 0;
  // Removing, pausing and resuming aren't notified.
  virtual void RemoveTask(int64_t session_id, const Hash& hash) = 0;
  virtual void PauseTask(int64_t session_id, const Hash& hash) = 0;
  virtual void ResumeTask(int64_t session_id, const Hash& hash) = 0;
  // For the tasks that the session has now.
  virtual void PauseSession(int64_t session_id) = 0;
  virtual void ResumeSession(int64_t session_id) = 0;

  // Answered once, even while the uploader is off.
  virtual void QueryUploadFileInfo(int64_t serial_id, const Hash& hash, int32_t user_id) = 0;

  // What a callback tells has been counted before it is called.
  virtual void GetTimeStat(zenmo_p2p::UploadTimeStat* stat) = 0;
  virtual void ResetTimeStat() = 0;

  // An empty callback removes the one before; a call that is under way isn't waited for.
  virtual void SetUploadNotifyCallback(
      std::function<void(const zenmo_p2p::UploadNotifyInfo&)> notify) = 0;
  virtual void SetFileInfoCallback(
      std::function<void(const zenmo_p2p::UploadFileInfo&)> answer) = 0;

 protected:
  ~IUploader() = default;
};
