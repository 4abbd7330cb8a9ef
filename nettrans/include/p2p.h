// Downloads from other users and from content servers.
//
// THIS LIBRARY'S OBJECT DOWNLOADS AND SHARES NOTHING. It is never ready, has no task and no
// thread, and sends nothing. It keeps its settings, finds no task for any hash or id, and
// counts 0. The comments below tell what an engine behind this interface owes its callers.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "nettrans/include/p2p_records/download_stat.h"
#include "nettrans/include/p2p_records/engine_records.h"
#include "nettrans/include/p2p_records/p2p_stat.h"
#include "nettrans/include/p2p_records/play_stat.h"
#include "nettrans/include/p2p_records/task_records.h"
#include "nettrans/include/p2p_records/transfer_config.h"
#include "platform/win32/unknown.h"

// Called without the P2P object's lock, so it may call back.
struct IP2PObserver : IUnknown {
  // A task has changed. On a thread of the core.
  virtual void OnTaskEvent(const std::shared_ptr<const zenmo_p2p::TaskState>& state) = 0;
  // On the thread that changed the value.
  virtual void OnLowModeChanged(bool low) = 0;
  virtual void OnSleepChanged(bool sleep) = 0;

 protected:
  ~IP2PObserver() = default;
};

// From any thread. The order of the operations is fixed. An empty callback removes the one
// before, and an out pointer that is null is skipped.
struct IP2P : IUnknown {
  using Hash = base::MD5Digest;
  static constexpr int32_t kNoTask = -1;

  // Whether downloads can begin.
  virtual bool IsReady() = 0;
  // Takes over all fields but the addresses that are empty. False for null.
  virtual bool SetConfig(const zenmo_p2p::TransferConfig* config) = 0;
  // Whether a host has configured its session.
  virtual void SetSessionActive(bool active) = 0;
  // 0 and -1 are no limit.
  virtual void SetUploadLimit(int64_t limit) = 0;
  // Ignored unless positive.
  virtual void SetUploadChannel(int32_t count) = 0;
  // Little bandwidth, and none: sleep stops all tasks. The observer hears of a change.
  virtual void SetLowMode(bool low) = 0;
  virtual void SetSleep(bool sleep) = 0;
  // 0 to 2; others are ignored.
  virtual void SetMode(int32_t mode) = 0;
  // Ignored unless positive.
  virtual void SetSourceCountLimit(int32_t count) = 0;
  virtual void SetUserInfo(int32_t user_id, const std::string& user_token, int32_t vip_type,
                           const std::string& vip_token, bool available_vip,
                           bool music_package_not_expired) = 0;
  virtual void SetEnabled(bool enabled) = 0;
  virtual void SetAreaCode(const std::string& area_code) = 0;
  // Called for each finished download, on a thread of the core.
  virtual void SetStatCallback(std::function<void(const zenmo_p2p::TP2PStat&)> finished) = 0;
  // Holds a reference; null removes the observer.
  virtual void SetObserver(IP2PObserver* observer) = 0;
  virtual void StopAllTasks() = 0;

  // Tasks. Where there is no such task, the outs stay as they are, and the answer is false.
  //
  // The task's id, or kNoTask.
  virtual int32_t FindTaskByHash(const Hash& hash) = 0;
  virtual bool GetTaskState(int32_t task_id, zenmo_p2p::TaskState* state) = 0;
  // The task's first status word with its flag, and the second one with true.
  virtual bool GetTaskFlagA(int32_t task_id, int32_t* flag, bool* enabled) = 0;
  virtual bool GetTaskFlagB(int32_t task_id, int32_t* flag, bool* enabled) = 0;
  virtual bool GetTaskDownloadedKB(int32_t task_id, zenmo_p2p::TaskDownloadVolume* volume) = 0;
  // Marks the task as the one that plays next; false clears the mark, whatever the id.
  virtual void SetNextPlayingTask(int32_t task_id, bool next) = 0;
  // Answers the callback that locates files; an empty path says that there is none.
  virtual void OnLocalFileChecked(const Hash& hash, const std::wstring& path, int64_t size,
                                  int32_t reserved) = 0;
  virtual bool GetTaskSourceStat(int32_t task_id, zenmo_p2p::TaskSourceStat* stat) = 0;
  // Despite its name it fills `info`, and writes nothing into the task.
  virtual void SetTaskMusicInfo(int32_t task_id, zenmo_p2p::TaskMusicInfo* info) = 0;
  virtual void GetTaskDownloadStat(int32_t task_id, zenmo_p2p::TaskDownloadStat* stat) = 0;
  virtual void GetTaskResultStat(int32_t task_id, zenmo_p2p::TaskResultStat* stat) = 0;
  // The number of the task's sources, or -1 without a task. With null it only counts. The time
  // is the internal value of a base::Time.
  virtual int32_t GetTaskPlayStat(zenmo_p2p::TaskPlayStat* stat, const Hash& hash,
                                  int64_t second_buffer_start_time) = 0;
  virtual void GetCloudDownStat(const Hash& hash, zenmo_p2p::CloudDownStat* stat) = 0;
  virtual bool GetTaskCloudFlag(const Hash& hash, bool* flag) = 0;
  virtual void GetTaskSourceCounts(const Hash& hash, int32_t* connected, int32_t* downloading,
                                   int32_t* standby, int32_t* bytes_in_next_256_blocks,
                                   int32_t* completion_rate_in_buffer) = 0;
  // 0 without a task.
  virtual int32_t GetWanSourceCount(const Hash& hash) = 0;

  // Statistics of the engine. Their outs are always written.
  //
  // Seconds since the object was made or ResetUploadStat was called, and seconds in the upload
  // channel's states 1 to 3.
  virtual void GetUploadTimes(int32_t* life_time, int32_t channel_times[3]) = 0;
  virtual int32_t GetTotalUploadTime() = 0;
  virtual int32_t GetUploadTotalKBytes() = 0;
  virtual int32_t GetChecksumHtml5Count() = 0;
  virtual void GetSourcesUploadData(std::vector<zenmo_p2p::PeerUploadRecord>* peers) = 0;
  // Begins anew what the five operations above tell.
  virtual void ResetUploadStat() = 0;
  virtual int32_t GetCloudBufDownCount() = 0;
  virtual int32_t GetCloudDownKBCount() = 0;
  virtual int32_t GetCloudFileDownCount() = 0;
  virtual void ResetCloudDownCounters() = 0;
  virtual void GetSpeedStat(zenmo_p2p::SpeedStat* stat) = 0;
  virtual void ResetSpeedStat() = 0;
  // The requests since the last call.
  virtual void TakeCloudRequestInfos(std::vector<zenmo_p2p::CloudRequestInfo>* requests) = 0;
  virtual int32_t GetDownloadTotalMinutes() = 0;
  virtual int32_t GetCrossTimeDownloadAndUpload() = 0;
  virtual void GetUploadTimeStat(int64_t report_time, int32_t duration, int32_t* can_use_time,
                                 int32_t* use_time) = 0;

  // Called each time that downloads can begin, on a thread of the core.
  virtual void SetReadyCallback(std::function<void()> ready) = 0;
  // Asks where a file lies, on a thread of the core; OnLocalFileChecked takes the answer.
  virtual void SetLocateFileCallback(std::function<void(const Hash&)> locate) = 0;

 protected:
  ~IP2P() = default;
};
