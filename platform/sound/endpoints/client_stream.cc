#include "platform/sound/endpoints/client_stream.h"

#include <algorithm>
#include <chrono>

namespace sound {
namespace {

constexpr int kTurnsPerSecond = 100;
// An owner with a timer looks every half period.
constexpr int64_t kLeastPatienceUs = 8'000;

}  // namespace

ClientStream::ClientStream(std::shared_ptr<PcmOutput> output, const PcmFormat& format,
                           int buffer_frames)
    : output_(std::move(output)),
      format_(format),
      taken_(size_t{1} * buffer_frames * format.frame_bytes()) {
  sound_.Reserve(taken_.size());
}

ClientStream::~ClientStream() {
  {
    std::lock_guard hold(mutex_);
    closing_ = true;
  }
  added_.notify_one();
  thread_.reset();
}

void ClientStream::Start(base::WaitableEvent* empty) {
  running_ = true;
  if (thread_) return;
  empty_ = empty;
  const auto lose = [this] {
    lost_ = true;
    Signal();
  };
  thread_.emplace(
      output_.get(), [this](int room) { return Feed(room); }, lose);
}

void ClientStream::Add(const void* data, int frames) {
  {
    std::lock_guard hold(mutex_);
    if (data) {
      sound_.Write(data, size_t{1} * frames * format_.frame_bytes());
    } else if (padding() == 0) {
      silence_ = frames;
    }
  }
  added_.notify_one();
}

int ClientStream::padding() const {
  return silence_ + static_cast<int>(sound_.size()) / format_.frame_bytes();
}

// The device holds more than the buffer does, so a turn may empty that several times. A
// small rest of room isn't worth a wait: it is still there in the next turn.
HRESULT ClientStream::Feed(int room) {
  do {
    if (!WaitForFrames()) {
      if (running_) Signal();
      return output_->PlayGap(room, running_ ? PcmOutput::Gap::kLate : PcmOutput::Gap::kPause);
    }
    int frames = 0;
    const HRESULT result = PlayFromBuffer(room, &frames);
    if (FAILED(result)) return result;
    if (running_ && padding() == 0) Signal();
    room -= frames;
  } while (room > format_.sample_rate / kTurnsPerSecond);
  return S_OK;
}

// For half as long as the device can go on by itself.
bool ClientStream::WaitForFrames() {
  if (padding() > 0) return true;
  const std::chrono::microseconds patience(
      std::max(output_->latency().InMicroseconds() / 2, kLeastPatienceUs));
  std::unique_lock hold(mutex_);
  added_.wait_for(hold, patience, [this] { return closing_ || padding() > 0; });
  return padding() > 0;
}

HRESULT ClientStream::PlayFromBuffer(int room, int* frames) {
  if (silence_ > 0) {
    *frames = std::min(room, silence_.load());
    silence_ -= *frames;
    return output_->PlayGap(*frames, PcmOutput::Gap::kPause);
  }
  const size_t wanted = std::min(taken_.size(), size_t{1} * room * format_.frame_bytes());
  *frames = static_cast<int>(sound_.Read(taken_.data(), wanted)) / format_.frame_bytes();
  const HRESULT result = output_->Play(taken_.data(), *frames);
  latency_us_ = output_->latency().InMicroseconds();
  return result;
}

void ClientStream::Signal() {
  if (empty_) empty_->Signal();
}

}  // namespace sound
