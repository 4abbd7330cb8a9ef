// The scripted P2P object. Task 1 has the hash 00 01 ... 0F, task 2 the one that ends in 10,
// and so on. Its records are numbered (see numbered_record.h), and task n raises field n.
//
// Script:   "p2pReady": true
//           "tasks": 3          how many there are
//           "sources": 1000     of each task; one fewer by the time that they are played from
// Notices:  "p2pReady": {}
//           "taskEvents": {"count": 5}   of the tasks in turn; "status" counts them from 0
//           "finished": {"task": 2}      with a source and two reasons in task 1 only
//           "locate": {"task": 1}        whether or not it exists
#include <algorithm>
#include <atomic>

#include "nettrans/include/nettrans.h"
#include "peerhost/testing/scripted_nettrans/config_text.h"
#include "peerhost/testing/scripted_nettrans/notice_thread.h"
#include "peerhost/testing/scripted_nettrans/numbered_record.h"
#include "peerhost/testing/scripted_nettrans/script.h"
#include "peerhost/testing/scripted_nettrans/silent_p2p.h"
#include "platform/base/native_library.h"

namespace scripted {
namespace {

using namespace zenmo_p2p;

constexpr uint32_t kLoopback = 0x0100007F;

// Tasks count from 1: with "tasks": 3 there are 1, 2 and 3, but no 0 or 4.
bool Exists(int32_t task) { return task >= 1 && task <= Number("tasks"); }

// Works for any number, so callers check Exists where it matters. The value 5'000'000'000 needs
// more than 32 bits: cut to 32 it would show as 705032704. The name goes beyond ASCII, and its
// emoji beyond 16 bits.
TaskState StateOf(int32_t task) {
  return {HashOfTask(task), L"歌 🎵.mp3", 100 + task, 5'000'000'000, 3, 4};
}

// A missing task leaves the record as it was and gives false. Task 2 gets the same numbers as task
// 1, but the flag that is true is the one that counts as field 2, if there is one.
template <class Record>
bool Fill(int32_t task, Record* record) {
  if (Exists(task)) *record = Numbered<Record>(task);
  return Exists(task);
}

std::vector<SourceStatItem> Sources() {
  return std::vector(Number("sources"), SourceStatItem{.ip = kLoopback,
                                                       .port = 8080,
                                                       .sourceType = 1,
                                                       .subType = 2,
                                                       .speed = 100,
                                                       .active = 1,
                                                       .state = 3,
                                                       .counter = 5,
                                                       .level = 1,
                                                       .pending = 1});
}

class P2P : public SilentP2P {
 public:
  bool IsReady() override { return IsSet("p2pReady"); }

  // The record is turned into text during the call, so the pointer isn't kept.
  bool SetConfig(const TransferConfig* config) override {
    LogCall("SetConfig", ConfigText(*config));
    return true;
  }
  // __func__ hands the method's own name to the log, here and below, so renaming a method changes
  // what a test reads.
  void SetSessionActive(bool active) override { LogCall(__func__, active); }
  void SetUploadLimit(int64_t limit) override { LogCall(__func__, limit); }
  void SetUploadChannel(int32_t count) override { LogCall(__func__, count); }
  void SetLowMode(bool low) override { LogCall(__func__, low); }
  void SetSleep(bool sleep) override { LogCall(__func__, sleep); }
  void SetMode(int32_t mode) override { LogCall(__func__, mode); }
  void StopAllTasks() override { LogCall(__func__); }
  void SetNextPlayingTask(int32_t task, bool next) override { LogCall(__func__, task, next); }
  void OnLocalFileChecked(const Hash& hash, const std::wstring& path, int64_t size,
                          int32_t reserved) override {
    LogCall(__func__, hash, path, size, reserved);
  }

  // The last byte gives the number: HashOfTask(0) ends in 14, so a hash that ends in 0x10 is task
  // 16 - 14 = 2. The whole hash is then compared, because other hashes may share that byte. One
  // byte reaches as far as task 241.
  int32_t FindTaskByHash(const Hash& hash) override {
    const int32_t task = hash.a[15] - HashOfTask(0).a[15];
    return Exists(task) && hash == HashOfTask(task) ? task : kNoTask;
  }
  bool GetTaskState(int32_t task, TaskState* state) override {
    if (Exists(task)) *state = StateOf(task);
    return Exists(task);
  }
  // The bool is left alone here, whereas GetTaskFlagB sets it.
  bool GetTaskFlagA(int32_t task, int32_t* flag, bool*) override {
    if (Exists(task)) *flag = 7;
    return Exists(task);
  }
  bool GetTaskFlagB(int32_t task, int32_t* flag, bool* enabled) override {
    if (Exists(task)) *flag = 8, *enabled = true;
    return Exists(task);
  }
  // The caller has to put 255 into marker before each call, since Fill overwrites the whole
  // record.
  bool GetTaskDownloadedKB(int32_t task, TaskDownloadVolume* volume) override {
    return volume->marker == 255 && Fill(task, volume);
  }
  bool GetTaskSourceStat(int32_t task, TaskSourceStat* stat) override { return Fill(task, stat); }
  void SetTaskMusicInfo(int32_t task, TaskMusicInfo* info) override { Fill(task, info); }
  void GetTaskDownloadStat(int32_t task, TaskDownloadStat* stat) override {
    // Fill replaces the whole record and leaves its lists empty, so the sources are put in
    // afterwards.
    if (Fill(task, stat)) stat->sources = Sources();
  }
  void GetTaskResultStat(int32_t task, TaskResultStat* stat) override {
    if (Fill(task, stat)) stat->sources = Sources();
  }
  // Works in two steps. Without a record it returns the number of sources, so that the caller can
  // make room; with one it fills in the items and returns one source fewer: 1000, then 999. With
  // room for only 10, ten items are written and 999 is still returned.
  int32_t GetTaskPlayStat(TaskPlayStat* stat, const Hash& hash, int64_t start) override {
    if (FindTaskByHash(hash) == kNoTask) return -1;
    if (!stat) return Number("sources");
    LogCall(__func__, stat->itemCapacity, start);
    // Never below 0, because -1 stands for an unknown hash.
    const int32_t count = std::max(Number("sources") - 1, 0);
    // The items are written before the record is replaced. Numbering leaves pointers null, so the
    // caller needs its own copy of the items pointer afterwards.
    std::fill_n(stat->items, std::min(count, stat->itemCapacity),
                PlaySourceItem{kLoopback, 60000, 1, 2, 3, 50000, 40000});
    *stat = Numbered<TaskPlayStat>();
    return count;
  }

  // This getter and the next four answer with 1 to 11, each number once, so a mixed-up value
  // shows.
  void GetUploadTimes(int32_t* life_time, int32_t channel_times[3]) override {
    *life_time = 1, channel_times[0] = 2, channel_times[1] = 3, channel_times[2] = 4;
  }
  int32_t GetTotalUploadTime() override { return 5; }
  int32_t GetUploadTotalKBytes() override { return 6; }
  int32_t GetChecksumHtml5Count() override { return 7; }
  void GetSourcesUploadData(std::vector<PeerUploadRecord>* peers) override {
    *peers = {{8, 9}, {10, 11}};
  }
  void ResetUploadStat() override { LogCall(__func__); }

  // Each set of counters is zero once it has been cleared.
  int32_t GetCloudBufDownCount() override { return cloud_cleared_ ? 0 : 1; }
  int32_t GetCloudDownKBCount() override { return cloud_cleared_ ? 0 : 2; }
  int32_t GetCloudFileDownCount() override { return cloud_cleared_ ? 0 : 3; }
  void ResetCloudDownCounters() override { cloud_cleared_ = true; }
  void GetSpeedStat(SpeedStat* stat) override {
    *stat = speed_cleared_ ? SpeedStat() : Numbered<SpeedStat>();
  }
  void ResetSpeedStat() override { speed_cleared_ = true; }
  void TakeCloudRequestInfos(std::vector<CloudRequestInfo>* requests) override {
    // The request is handed out once; later calls leave the caller's vector as it is.
    if (!requests_taken_.exchange(true)) *requests = {Numbered<CloudRequestInfo>()};
  }

  void SetReadyCallback(std::function<void()> ready) override {
    DefineNotice("p2pReady", [ready](const base::DictionaryValue&) {
      if (ready) ready();
    });
  }
  // The notice's function holds a reference to the observer until another call replaces it or the
  // notice thread stops. A null observer replaces the former one too, and the events then go
  // nowhere.
  void SetObserver(IP2PObserver* observer) override {
    DefineNotice("taskEvents", [held = scoped_refptr<IP2PObserver>(observer)](
                                   const base::DictionaryValue& values) {
      for (int i = 0; held && i < Number("count", values); ++i) {
        // With 3 tasks and a count of 5 the events are for tasks 1, 2, 3, 1, 2, with status 0 to
        // 4. The max keeps the modulo from dividing by zero; without tasks the events are for task
        // 1.
        TaskState state = StateOf(1 + i % std::max(Number("tasks"), 1));
        state.status = i;
        // Each event gets a state of its own, so one that the observer keeps isn't changed by the
        // next.
        held->OnTaskEvent(std::make_shared<TaskState>(state));
      }
    });
    LogCall(__func__, observer != nullptr);
  }
  void SetStatCallback(std::function<void(const TP2PStat&)> finished) override {
    DefineNotice("finished", [finished](const base::DictionaryValue& values) {
      const int task = Number("task", values);
      // The task needn't exist. Its number picks the flag that is true, and 0 picks none, as the
      // fields count from 1.
      auto stat = Numbered<TP2PStat>(task);
      if (task == 1) {
        stat.callmeFailureReason = {{3, 1}, {1, 5}};
        stat.sources = {Numbered<SourceRecord>()};
      }
      finished(stat);
    });
  }
  void SetLocateFileCallback(std::function<void(const Hash&)> locate) override {
    DefineNotice("locate", [locate](const base::DictionaryValue& values) {
      locate(HashOfTask(Number("task", values)));
    });
  }

 private:
  // These are never set back, so what has been cleared or taken stays so for the life of the
  // object.
  std::atomic<bool> cloud_cleared_{false};
  std::atomic<bool> speed_cleared_{false};
  std::atomic<bool> requests_taken_{false};
};

}  // namespace
}  // namespace scripted

ZENMO_EXPORT HRESULT CreateP2PInstance(INetwork*, IKeyManager*, IP2P** out) {
  return scripted::Create<scripted::P2P>(__func__, out);
}
