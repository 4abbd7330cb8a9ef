// An uploader that does nothing and tells nothing. Tests fill in what they need.
#pragma once

#include "common/unknown.h"
#include "nettrans/include/uploader.h"

namespace zenmo_p2p {

class SilentUploader : public zenmo::Implements<IUploader> {
 public:
  bool Enable() override { return true; }
  void CancelAll() override {}
  void SetUploadUrls(const std::vector<std::string>&) override {}
  void AddTask(int64_t, const Hash&, const wchar_t*, int32_t, int32_t) override {}
  void RemoveTask(int64_t, const Hash&) override {}
  void PauseTask(int64_t, const Hash&) override {}
  void ResumeTask(int64_t, const Hash&) override {}
  void PauseSession(int64_t) override {}
  void ResumeSession(int64_t) override {}
  void QueryUploadFileInfo(int64_t, const Hash&, int32_t) override {}
  void GetTimeStat(UploadTimeStat*) override {}
  void ResetTimeStat() override {}
  void SetUploadNotifyCallback(std::function<void(const UploadNotifyInfo&)>) override {}
  void SetFileInfoCallback(std::function<void(const UploadFileInfo&)>) override {}
};

}  // namespace zenmo_p2p
