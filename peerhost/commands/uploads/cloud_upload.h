// How a host uploads songs to the cloud, and hears how they stand.
//
// A file is named by its upload session's "sessionID" and its "hash". No command is confirmed,
// and one that lacks what it needs is dropped.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class CloudUpload final : public Topic {
 public:
  using Topic::Topic;

  void Init() override { opened_ = true; }
  // Clears the uploader's counters, unless no host came.
  void Stop() override;

  // Also resumes the upload session, when it names one.
  void EnableCloudUpload(const Request& request);
  // Pauses an upload session; -1 cancels all uploads and ends the notices.
  void DisableCloudUpload(const Request& request);
  void SetCloudUploadUrls(const Request& request);

  // Needs a "path" and a "userID" of 0 or more.
  void AddCloudUploadFile(const Request& request);
  void RemoveCloudUploadFile(const Request& request);
  void PauseCloudUploadFile(const Request& request);
  void ResumeCloudUploadFile(const Request& request);
  void PauseCloudUploadSession(const Request& request);
  void ResumeCloudUploadSession(const Request& request);
  // The answer goes to every session.
  void QueryCloudUploadFileInfo(const Request& request);

  // Only to a host that has enabled uploads. The counters follow a finished one.
  void SendCloudUploadNotify(const zenmo_p2p::UploadNotifyInfo& info);
  void SendCloudUploadFileInfo(const zenmo_p2p::UploadFileInfo& info);

 private:
  IUploader& uploader() const { return *core().uploader; }
  void CallForFile(const Request& request,
                   void (IUploader::*call)(int64_t, const base::MD5Digest&));

  bool opened_ = false;
  bool enabled_ = false;
};

}  // namespace transfer
