// A P2P object that does nothing, finds no task, and answers 0, false or nothing. Tests
// fill in what they need.
#pragma once

#include "common/unknown.h"
#include "nettrans/include/p2p.h"

namespace zenmo_p2p {

class SilentP2P : public zenmo::Implements<IP2P> {
 public:
  bool IsReady() override { return {}; }
  bool SetConfig(const TransferConfig*) override { return {}; }
  void SetSessionActive(bool) override {}
  void SetUploadLimit(int64_t) override {}
  void SetUploadChannel(int32_t) override {}
  void SetLowMode(bool) override {}
  void SetSleep(bool) override {}
  void SetMode(int32_t) override {}
  void SetSourceCountLimit(int32_t) override {}
  void SetUserInfo(int32_t, const std::string&, int32_t, const std::string&, bool, bool) override {}
  void SetEnabled(bool) override {}
  void SetAreaCode(const std::string&) override {}
  void SetStatCallback(std::function<void(const TP2PStat&)>) override {}
  void SetObserver(IP2PObserver*) override {}
  void StopAllTasks() override {}
  int32_t FindTaskByHash(const Hash&) override { return kNoTask; }
  bool GetTaskState(int32_t, TaskState*) override { return {}; }
  bool GetTaskFlagA(int32_t, int32_t*, bool*) override { return {}; }
  bool GetTaskFlagB(int32_t, int32_t*, bool*) override { return {}; }
  bool GetTaskDownloadedKB(int32_t, TaskDownloadVolume*) override { return {}; }
  void SetNextPlayingTask(int32_t, bool) override {}
  void OnLocalFileChecked(const Hash&, const std::wstring&, int64_t, int32_t) override {}
  bool GetTaskSourceStat(int32_t, TaskSourceStat*) override { return {}; }
  void SetTaskMusicInfo(int32_t, TaskMusicInfo*) override {}
  void GetTaskDownloadStat(int32_t, TaskDownloadStat*) override {}
  void GetTaskResultStat(int32_t, TaskResultStat*) override {}
  int32_t GetTaskPlayStat(TaskPlayStat*, const Hash&, int64_t) override { return -1; }
  void GetCloudDownStat(const Hash&, CloudDownStat*) override {}
  bool GetTaskCloudFlag(const Hash&, bool*) override { return {}; }
  void GetTaskSourceCounts(const Hash&, int32_t*, int32_t*, int32_t*, int32_t*, int32_t*) override {
  }
  int32_t GetWanSourceCount(const Hash&) override { return {}; }
  void GetUploadTimes(int32_t*, int32_t*) override {}
  int32_t GetTotalUploadTime() override { return {}; }
  int32_t GetUploadTotalKBytes() override { return {}; }
  int32_t GetChecksumHtml5Count() override { return {}; }
  void GetSourcesUploadData(std::vector<PeerUploadRecord>*) override {}
  void ResetUploadStat() override {}
  int32_t GetCloudBufDownCount() override { return {}; }
  int32_t GetCloudDownKBCount() override { return {}; }
  int32_t GetCloudFileDownCount() override { return {}; }
  void ResetCloudDownCounters() override {}
  void GetSpeedStat(SpeedStat*) override {}
  void ResetSpeedStat() override {}
  void TakeCloudRequestInfos(std::vector<CloudRequestInfo>*) override {}
  int32_t GetDownloadTotalMinutes() override { return {}; }
  int32_t GetCrossTimeDownloadAndUpload() override { return {}; }
  void GetUploadTimeStat(int64_t, int32_t, int32_t*, int32_t*) override {}
  void SetReadyCallback(std::function<void()>) override {}
  void SetLocateFileCallback(std::function<void(const Hash&)>) override {}
};

}  // namespace zenmo_p2p
