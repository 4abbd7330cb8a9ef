#include "nettrans/curl_model/stream_queue.h"

#include <utility>

namespace zenmo_network::detail {

bool StreamQueue::Write(std::span<const uint8_t> bytes, int32_t total_length) {
  if (bytes.empty()) return true;
  std::lock_guard hold(mutex_);
  if (waiting_bytes_ > kMostWaiting) {
    writer_waits_ = true;
    return false;
  }
  if (waiting_.empty() || waiting_.back().size() + bytes.size() > kBlockSize) {
    if (spare_.empty()) spare_.emplace_back().reserve(kBlockSize);
    waiting_.push_back(std::move(spare_.back()));
    spare_.pop_back();
  }
  waiting_.back().insert(waiting_.back().end(), bytes.begin(), bytes.end());
  waiting_bytes_ += bytes.size();
  total_length_ = total_length;
  was_written_ = true;
  return true;
}

bool StreamQueue::HasRoom() const {
  std::lock_guard hold(mutex_);
  return !writer_waits_;
}

bool StreamQueue::was_written() const {
  std::lock_guard hold(mutex_);
  return was_written_;
}

bool StreamQueue::ShouldWakeReader() {
  std::lock_guard hold(mutex_);
  return !waiting_.empty() && !std::exchange(reader_awake_, true);
}

StreamQueue::Block StreamQueue::Read(int32_t* total_length) {
  std::lock_guard hold(mutex_);
  if (waiting_.empty()) {
    reader_awake_ = false;
    return {};
  }
  *total_length = total_length_;
  Block block = std::move(waiting_.front());
  waiting_.pop_front();
  return block;
}

bool StreamQueue::Recycle(Block block) {
  std::lock_guard hold(mutex_);
  waiting_bytes_ -= block.size();
  block.clear();
  spare_.push_back(std::move(block));
  // At half, so that the writer doesn't pause again after each block.
  return waiting_bytes_ <= kMostWaiting / 2 && std::exchange(writer_waits_, false);
}

}  // namespace zenmo_network::detail
