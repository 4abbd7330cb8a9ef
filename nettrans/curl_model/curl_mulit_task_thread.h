// A thread of the curl pool: runs up to 63 transfers on one multi handle.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "nettrans/curl_model/curl_single_task.h"
#include "platform/base/thread.h"

namespace zenmo_network::detail {

// Start and the destructor belong to the owner; the rest may come from any thread.
class CUrlMulitTaskThread {
 public:
  static constexpr int32_t kCapacity = 63;

  // Called on the task thread, without its lock.
  class Delegate {
   public:
    // Bytes wait in the request's stream queue.
    virtual void OnStreamData(uint32_t request_id) = 0;
    virtual void OnTaskComplete(CurlTaskRequest request, CurlOutcome outcome) = 0;
    virtual void ThreadAllTaskFinishNotify(int32_t thread_number) = 0;

   protected:
    ~Delegate() = default;
  };

  CUrlMulitTaskThread(Delegate* delegate, int32_t number);
  // Drops all tasks without completing them, and joins the thread.
  ~CUrlMulitTaskThread();

  // False when the thread or its multi handle can't be made.
  bool Start();

  void AddTask(CurlTaskRequest request);
  // Those that were added and haven't completed.
  int32_t task_count() const { return task_count_; }
  // Has it look for requests that were stopped, and for downloads that may go on.
  void Wake() { curl_multi_wakeup(multi_.get()); }

 private:
  // On the thread.
  void RunTransfers();
  void StartPendingTasks();
  void StopAndResumeTasks();
  void AnnounceStreamData();
  void CompleteEndedTasks();
  void CompleteTask(SingleTaskData* task, CURLcode result);
  void Report(CurlTaskRequest request, CurlOutcome outcome);

  Delegate* const delegate_;
  const int32_t number_;
  const curl::Multi multi_ = curl::NewMulti();
  std::atomic<int32_t> task_count_{0};
  std::atomic<bool> stopping_{false};

  std::mutex pending_mutex_;
  std::vector<CurlTaskRequest> pending_;

  std::map<uint32_t, std::unique_ptr<SingleTaskData>> running_;  // the thread's own
  base::Thread thread_;
};

}  // namespace zenmo_network::detail
