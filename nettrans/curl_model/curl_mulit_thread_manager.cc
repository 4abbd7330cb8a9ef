#include "nettrans/curl_model/curl_mulit_thread_manager.h"

#include <algorithm>

#include "platform/base/strings.h"

namespace zenmo_network::detail {

void CUrlMulitThreadManager::Start(Reporter reporter) {
  std::lock_guard hold(mutex_);
  if (running_) return;
  reporter_ = std::move(reporter);
  running_ = manager_thread_.Start();
}

void CUrlMulitThreadManager::StopAll() {
  std::unique_lock hold(mutex_);
  running_ = false;
  next_thread_number_ = 0;
  const auto dropped = std::exchange(requests_, {});
  auto threads = std::exchange(threads_, {});
  hold.unlock();
  threads.clear();
  manager_thread_.Stop();
}

bool CUrlMulitThreadManager::StartRequest(CurlTaskRequest request, CurlReceiver receiver) {
  const Record record = std::make_shared<CurlRequestRecord>();
  record->receiver = std::move(receiver);
  request.stopped = {record, &record->stopped};
  if (record->receiver.notify) request.stream = {record, &record->stream};

  std::lock_guard hold(mutex_);
  const uint32_t id = request.id = ++last_request_id_;
  if (!Dispatch(std::move(request), record.get())) return false;
  requests_[id] = record;
  return true;
}

void CUrlMulitThreadManager::StopRequest(uint32_t request_id) {
  std::lock_guard hold(mutex_);
  const auto found = requests_.find(request_id);
  if (found == requests_.end()) return;
  found->second->stopped = true;
  WakeThreadOf(*found->second);
}

bool CUrlMulitThreadManager::Dispatch(CurlTaskRequest request, CurlRequestRecord* record) {
  if (!running_) return false;
  auto chosen = std::ranges::find_if(threads_, [](const auto& entry) {
    return entry.second->task_count() < CUrlMulitTaskThread::kCapacity;
  });
  if (chosen == threads_.end()) {
    Delegate* const delegate = this;
    auto thread = std::make_unique<CUrlMulitTaskThread>(delegate, next_thread_number_);
    if (!thread->Start()) return false;
    chosen = threads_.emplace(next_thread_number_++, std::move(thread)).first;
  }
  record->thread_number = chosen->first;
  chosen->second->AddTask(std::move(request));
  return true;
}

void CUrlMulitThreadManager::WakeThreadOf(const CurlRequestRecord& record) {
  const auto found = threads_.find(record.thread_number);
  if (found != threads_.end()) found->second->Wake();
}

CUrlMulitThreadManager::Record CUrlMulitThreadManager::FindRecord(uint32_t request_id) {
  std::lock_guard hold(mutex_);
  const auto found = requests_.find(request_id);
  return found == requests_.end() ? nullptr : found->second;
}

CUrlMulitThreadManager::Record CUrlMulitThreadManager::TakeRecord(uint32_t request_id) {
  std::lock_guard hold(mutex_);
  auto taken = requests_.extract(request_id);
  return taken ? std::move(taken.mapped()) : nullptr;
}

void CUrlMulitThreadManager::OnTaskComplete(CurlTaskRequest request, CurlOutcome outcome) {
  const uint32_t id = request.id;
  const Record record = FindRecord(id);
  if (!record) return;
  if (outcome.quality) observer_.Tell(*outcome.quality);
  // Neither a stop nor a request that can't start says anything about its server.
  if (outcome.quality && !record->stopped) {
    const bool success = outcome.quality->success;
    reporter_(request.servers.front(), success);
    if (!success && RetryTask(std::move(request), record.get())) return;
  }

  if (record->receiver.notify) {
    manager_thread_.task_runner()->PostTask(FROM_HERE, [this, id, record, outcome] {
      record->end = outcome;
      DeliverStream(id);
    });
  } else if (TakeRecord(id) && record->receiver.completion) {
    const CURLcode result = record->stopped ? CURLE_WRITE_ERROR : outcome.result;
    record->receiver.completion(static_cast<zenmo::NetworkError>(result), outcome.status,
                                outcome.body.empty() ? nullptr : outcome.body.data(),
                                static_cast<int32_t>(outcome.body.size()));
  }
}

bool CUrlMulitThreadManager::RetryTask(CurlTaskRequest request, CurlRequestRecord* record) {
  // Another server would begin at the first byte again.
  if (request.servers.size() < 2 || record->stream.was_written()) return false;
  request.servers.erase(request.servers.begin());

  HttpPairs& headers = request.headers;
  auto header = std::ranges::find_if(
      headers, [](const auto& pair) { return base::EqualsIgnoreCase(pair.first, "Host"); });
  if (header == headers.end()) header = headers.emplace(header, "Host", "");
  header->second = request.servers.front().headerHost;

  std::lock_guard hold(mutex_);
  return Dispatch(std::move(request), record);
}

void CUrlMulitThreadManager::OnStreamData(uint32_t request_id) {
  manager_thread_.task_runner()->PostTask(FROM_HERE,
                                          [this, request_id] { DeliverStream(request_id); });
}

// One block a task, so that downloads take turns; the end when none is left.
void CUrlMulitThreadManager::DeliverStream(uint32_t request_id) {
  const Record record = FindRecord(request_id);
  if (!record) return;
  HttpStreamNotify* const notify = record->receiver.notify.get();
  int32_t total_length = 0;
  StreamQueue::Block block;
  if (!record->stopped) block = record->stream.Read(&total_length);
  if (block.empty()) {
    if (!record->end || !TakeRecord(request_id)) return;
    return notify->OnFinished(record->stopped ? CURLE_WRITE_ERROR : record->end->result,
                              record->end->status);
  }
  notify->OnData(total_length, block.data(), static_cast<int32_t>(block.size()), request_id);
  if (record->stream.Recycle(std::move(block))) {
    std::lock_guard hold(mutex_);
    WakeThreadOf(*record);
  }
  OnStreamData(request_id);
}

void CUrlMulitThreadManager::ThreadAllTaskFinishNotify(int32_t thread_number) {
  if (thread_number == 0) return;  // it stays
  manager_thread_.task_runner()->PostTask(
      FROM_HERE, [this, thread_number] { RemoveIdleThread(thread_number); });
}

void CUrlMulitThreadManager::RemoveIdleThread(int32_t thread_number) {
  std::unique_ptr<CUrlMulitTaskThread> idle;  // is joined after the lock has gone
  std::lock_guard hold(mutex_);
  const auto found = threads_.find(thread_number);
  // It may have got new work since it told.
  if (found == threads_.end() || found->second->task_count() != 0) return;
  idle = std::move(found->second);
  threads_.erase(found);
}

}  // namespace zenmo_network::detail
