#include "nettrans/curl_model/curl_mulit_task_thread.h"

namespace zenmo_network::detail {
namespace {

// libcurl turns from a silent address of a name to the next one only when it is called at the
// right time, and doesn't ask for that.
constexpr int kLongestWaitMs = 500;
constexpr int kLongestIdleWaitMs = 60'000;  // all news wakes the thread

}  // namespace

CUrlMulitTaskThread::CUrlMulitTaskThread(Delegate* delegate, int32_t number)
    : delegate_(delegate), number_(number), thread_("CurlTaskThread" + std::to_string(number)) {}

CUrlMulitTaskThread::~CUrlMulitTaskThread() {
  stopping_ = true;
  Wake();
  thread_.Stop();
}

bool CUrlMulitTaskThread::Start() {
  if (!multi_ || !thread_.Start()) return false;
  curl_multi_setopt(multi_.get(), CURLMOPT_MAXCONNECTS, long{kCapacity});
  return thread_.task_runner()->PostTask(FROM_HERE, [this] { RunTransfers(); });
}

void CUrlMulitTaskThread::AddTask(CurlTaskRequest request) {
  ++task_count_;
  std::lock_guard hold(pending_mutex_);
  pending_.push_back(std::move(request));
  Wake();
}

void CUrlMulitTaskThread::RunTransfers() {
  while (!stopping_) {
    StartPendingTasks();
    StopAndResumeTasks();
    int still_running = 0;
    curl_multi_perform(multi_.get(), &still_running);
    AnnounceStreamData();
    CompleteEndedTasks();
    curl_multi_poll(multi_.get(), nullptr, 0,
                    running_.empty() ? kLongestIdleWaitMs : kLongestWaitMs, nullptr);
  }
  for (const auto& [id, task] : running_) curl_multi_remove_handle(multi_.get(), task->easy());
  running_.clear();
}

void CUrlMulitTaskThread::StartPendingTasks() {
  std::unique_lock hold(pending_mutex_);
  std::vector<CurlTaskRequest> requests = std::exchange(pending_, {});
  hold.unlock();
  for (CurlTaskRequest& request : requests) {
    if (*request.stopped) {
      Report(std::move(request), {CURLE_WRITE_ERROR});
      continue;
    }
    auto task = std::make_unique<SingleTaskData>(std::move(request));
    CURL* const easy = task->CreateEasy();
    if (easy && curl_multi_add_handle(multi_.get(), easy) == CURLM_OK) {
      const uint32_t id = task->request().id;
      running_[id] = std::move(task);
    } else {
      Report(std::move(task->request()), {CURLE_FAILED_INIT});
    }
  }
}

void CUrlMulitTaskThread::StopAndResumeTasks() {
  for (auto next = running_.begin(); next != running_.end();) {
    SingleTaskData* const task = (next++)->second.get();
    const CURLcode result = *task->request().stopped ? CURLE_WRITE_ERROR : task->Resume();
    if (result != CURLE_OK) CompleteTask(task, result);
  }
}

// Once for all that a pass has brought.
void CUrlMulitTaskThread::AnnounceStreamData() {
  for (const auto& [id, task] : running_) {
    StreamQueue* const stream = task->request().stream.get();
    if (stream && stream->ShouldWakeReader()) delegate_->OnStreamData(id);
  }
}

void CUrlMulitTaskThread::CompleteEndedTasks() {
  int left = 0;
  while (const CURLMsg* message = curl_multi_info_read(multi_.get(), &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    void* task = nullptr;
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &task);
    CompleteTask(static_cast<SingleTaskData*>(task), message->data.result);
  }
}

void CUrlMulitTaskThread::CompleteTask(SingleTaskData* task, CURLcode result) {
  const auto ended = running_.extract(task->request().id);
  curl_multi_remove_handle(multi_.get(), task->easy());
  CurlOutcome outcome = task->OnComplete(result);
  Report(std::move(task->request()), std::move(outcome));
}

void CUrlMulitTaskThread::Report(CurlTaskRequest request, CurlOutcome outcome) {
  delegate_->OnTaskComplete(std::move(request), std::move(outcome));
  if (--task_count_ == 0) delegate_->ThreadAllTaskFinishNotify(number_);
}

}  // namespace zenmo_network::detail
