// The curl pool: runs each request at its servers, one after the other, until one
// answers with a status of 200 to 399. Task threads come and go with the load.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "nettrans/common/attempt_outcome.h"
#include "nettrans/curl_model/curl_mulit_task_thread.h"
#include "nettrans/include/http_stream_notify.h"

namespace zenmo_network::detail {

// Who hears of a request, without a lock: one of the two, or nobody.
struct CurlReceiver {
  HttpCompletion completion;               // on a task thread
  scoped_refptr<HttpStreamNotify> notify;  // on "ThreadManager"
};

// Start and StopAll belong to the owner; the rest may come from any thread.
class CUrlMulitThreadManager final : private CUrlMulitTaskThread::Delegate {
 public:
  // Hears how each server did, on a task thread.
  using Reporter = std::function<void(const CurlServerEntry& server, bool success)>;

  CUrlMulitThreadManager() { manager_thread_.Start(); }
  ~CUrlMulitThreadManager() { StopAll(); }

  // Takes requests from now on, also again after StopAll.
  void Start(Reporter reporter);
  // Drops all requests without ending them, and joins all threads.
  void StopAll();

  void SetObserver(IHttpQualityObserver* observer) { observer_.Set(observer); }

  // False when the pool is stopped or no thread can be made. After true the receiver
  // hears one end, with the curl result and the status of the last transfer.
  bool StartRequest(CurlTaskRequest request, CurlReceiver receiver);
  // Ends it with CURLE_WRITE_ERROR. An id that isn't running is ignored.
  void StopRequest(uint32_t request_id);

 private:
  // Of a request whose receiver hasn't heard the end.
  struct CurlRequestRecord {
    CurlReceiver receiver;
    std::atomic<bool> stopped{false};
    StreamQueue stream;
    int32_t thread_number = 0;       // under the lock
    std::optional<CurlOutcome> end;  // of a download, for "ThreadManager" alone
  };
  using Record = std::shared_ptr<CurlRequestRecord>;

  // With the lock.
  bool Dispatch(CurlTaskRequest request, CurlRequestRecord* record);
  void WakeThreadOf(const CurlRequestRecord& record);

  // Null once the request has ended or was dropped.
  Record FindRecord(uint32_t request_id);
  Record TakeRecord(uint32_t request_id);

  // On a task thread.
  void OnStreamData(uint32_t request_id) override;
  void OnTaskComplete(CurlTaskRequest request, CurlOutcome outcome) override;
  void ThreadAllTaskFinishNotify(int32_t thread_number) override;
  bool RetryTask(CurlTaskRequest request, CurlRequestRecord* record);

  // On "ThreadManager".
  void DeliverStream(uint32_t request_id);
  void RemoveIdleThread(int32_t thread_number);

  Reporter reporter_;  // changes only while there is no task thread
  nettrans_http::QualityObserverSlot observer_;

  std::mutex mutex_;
  bool running_ = false;
  std::map<int32_t, std::unique_ptr<CUrlMulitTaskThread>> threads_;
  int32_t next_thread_number_ = 0;
  std::map<uint32_t, Record> requests_;
  uint32_t last_request_id_ = 0;

  base::Thread manager_thread_{"ThreadManager"};
};

}  // namespace zenmo_network::detail
