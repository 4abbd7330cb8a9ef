#include "nettrans/own_http/body_stream.h"

#include <algorithm>

namespace zenmo_network::detail {
namespace {

// The start of a song can't wait; behind it, crumbs are gathered.
constexpr int32_t kUrgentBytes = 204800;
constexpr size_t kSmallestLaterPiece = 4096;

}  // namespace

BodyStream::BodyStream(HttpCaller caller, int32_t total)
    : caller_(std::move(caller)),
      block_size_(std::max(caller_.receiver->GetBlockSize(), 0)),
      total_(total) {}

void BodyStream::Append(std::span<const uint8_t> bytes) {
  if (block_size_ > 0) return AppendInBlocks(bytes);
  const bool wait = offset_ > kUrgentBytes && waiting_.size() + bytes.size() < kSmallestLaterPiece;
  if (!wait && waiting_.empty()) return Deliver(bytes);
  waiting_.insert(waiting_.end(), bytes.begin(), bytes.end());
  if (!wait) DeliverWaiting();
}

void BodyStream::AppendInBlocks(std::span<const uint8_t> bytes) {
  while (!bytes.empty()) {
    const auto part = bytes.first(std::min(bytes.size(), block_size_ - waiting_.size()));
    bytes = bytes.subspan(part.size());
    if (part.size() == block_size_) {
      Deliver(part);
    } else {
      waiting_.insert(waiting_.end(), part.begin(), part.end());
      if (waiting_.size() == block_size_) DeliverWaiting();
    }
  }
}

void BodyStream::TakeSizeAsTotal() {
  if (total_ == -1) total_ = offset_ + static_cast<int32_t>(waiting_.size());
}

void BodyStream::Finish(int32_t result) {
  DeliverWaiting();
  Call(nullptr, result);
}

void BodyStream::Deliver(std::span<const uint8_t> piece) {
  if (piece.empty()) return;  // it would read as the end
  Call(piece.data(), static_cast<int32_t>(piece.size()));
  offset_ += static_cast<int32_t>(piece.size());
}

void BodyStream::DeliverWaiting() {
  Deliver(waiting_);
  waiting_.clear();
}

void BodyStream::Call(const uint8_t* data, int32_t length) {
  if (nettrans::HttpStreamReceiver* receiver = caller_.ListeningReceiver()) {
    receiver->OnData(offset_, data, length, total_, caller_.ticket->key);
  }
}

}  // namespace zenmo_network::detail
