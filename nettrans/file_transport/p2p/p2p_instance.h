// The P2P object. There is no download engine behind it: it keeps what it is told, and answers
// that there is no task. Any thread may call.
#pragma once

#include <mutex>

#include "common/unknown.h"
#include "nettrans/file_transport/p2p/p2p_settings.h"
#include "nettrans/include/key_manager.h"
#include "nettrans/include/network.h"
#include "nettrans/include/p2p.h"
#include "platform/base/time.h"

namespace zenmo_p2p {

class P2PInstance : public zenmo::Implements<IP2P> {
 public:
  // Either object may be null.
  P2PInstance(INetwork* network, IKeyManager* keys, std::string machine_id);

  // All that is in force. IP2P has no operation that reads it back.
  P2PSettings settings() const;

  bool IsReady() override { return false; }

  bool SetConfig(const TransferConfig* config) override;
  void SetSessionActive(bool active) override;
  void SetUploadLimit(int64_t limit) override;
  void SetUploadChannel(int32_t count) override;
  void SetLowMode(bool low) override;
  void SetSleep(bool sleep) override;
  void SetMode(int32_t mode) override;
  void SetSourceCountLimit(int32_t count) override;
  void SetUserInfo(int32_t user_id, const std::string& user_token, int32_t vip_type,
                   const std::string& vip_token, bool available_vip,
                   bool music_package_not_expired) override;
  void SetEnabled(bool enabled) override;
  void SetAreaCode(const std::string& area_code) override;

  void SetObserver(IP2PObserver* observer) override;
  // These three are kept, and nothing happens that they would be called for.
  void SetStatCallback(std::function<void(const TP2PStat&)> finished) override;
  void SetReadyCallback(std::function<void()> ready) override;
  void SetLocateFileCallback(std::function<void(const Hash&)> locate) override;

  // No task exists.
  void StopAllTasks() override {}
  int32_t FindTaskByHash(const Hash&) override { return kNoTask; }
  bool GetTaskState(int32_t, TaskState*) override { return false; }
  bool GetTaskFlagA(int32_t, int32_t*, bool*) override { return false; }
  bool GetTaskFlagB(int32_t, int32_t*, bool*) override { return false; }
  bool GetTaskDownloadedKB(int32_t, TaskDownloadVolume*) override { return false; }
  void SetNextPlayingTask(int32_t, bool) override {}
  void OnLocalFileChecked(const Hash&, const std::wstring&, int64_t, int32_t) override {}
  bool GetTaskSourceStat(int32_t, TaskSourceStat*) override { return false; }
  void SetTaskMusicInfo(int32_t, TaskMusicInfo*) override {}
  void GetTaskDownloadStat(int32_t, TaskDownloadStat*) override {}
  void GetTaskResultStat(int32_t, TaskResultStat*) override {}
  int32_t GetTaskPlayStat(TaskPlayStat*, const Hash&, int64_t) override { return -1; }
  void GetCloudDownStat(const Hash&, CloudDownStat*) override {}
  bool GetTaskCloudFlag(const Hash&, bool*) override { return false; }
  void GetTaskSourceCounts(const Hash&, int32_t*, int32_t*, int32_t*, int32_t*, int32_t*) override {
  }
  int32_t GetWanSourceCount(const Hash&) override { return 0; }

  // Nothing has been transferred: only the life time runs.
  void GetUploadTimes(int32_t* life_time, int32_t channel_times[3]) override;
  int32_t GetTotalUploadTime() override { return 0; }
  int32_t GetUploadTotalKBytes() override { return 0; }
  int32_t GetChecksumHtml5Count() override { return 0; }
  void GetSourcesUploadData(std::vector<PeerUploadRecord>* peers) override;
  void ResetUploadStat() override;
  int32_t GetCloudBufDownCount() override { return 0; }
  int32_t GetCloudDownKBCount() override { return 0; }
  int32_t GetCloudFileDownCount() override { return 0; }
  void ResetCloudDownCounters() override {}
  void GetSpeedStat(SpeedStat* stat) override;
  void ResetSpeedStat() override {}
  void TakeCloudRequestInfos(std::vector<CloudRequestInfo>* requests) override;
  int32_t GetDownloadTotalMinutes() override { return 0; }
  int32_t GetCrossTimeDownloadAndUpload() override { return 0; }
  void GetUploadTimeStat(int64_t, int32_t, int32_t* can_use_time, int32_t* use_time) override;

 private:
  // Stores the flag, and tells the observer when that has changed it.
  void SetObservedFlag(bool P2PSettings::*flag, bool value, void (IP2PObserver::*changed)(bool));

  const scoped_refptr<INetwork> network_;
  const std::string machine_id_;
  scoped_refptr<IKeyApplicant> key_applicant_;

  mutable std::mutex mutex_;
  P2PSettings settings_;
  base::TimeTicks upload_stat_since_ = base::TimeTicks::Now();
  scoped_refptr<IP2PObserver> observer_;
  std::function<void(const TP2PStat&)> stat_callback_;
  std::function<void()> ready_callback_;
  std::function<void(const Hash&)> locate_file_callback_;
};

}  // namespace zenmo_p2p
