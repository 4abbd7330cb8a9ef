/*
 * Takes what the host writes into its double buffers to the device. The device thread calls Feed
 * with the room there is; once the last block is used up, Feed has the host fill one half,
 * interleaves it and plays it in pieces as room allows. While stopped, the same thread plays a gap
 * instead.
 */
#include "platform/sound/asio/driver_stream.h"

#include <algorithm>
#include <cstring>

namespace sound {
namespace {

template <int kSampleBytes>
void Spread(const BYTE* samples, int count, BYTE* frame, int frame_bytes) {
  for (; count > 0; --count, samples += kSampleBytes, frame += frame_bytes) {
    std::memcpy(frame, samples, kSampleBytes);
  }
}

}  // namespace

// Half 0 of all the outputs comes first, then half 1. With 2 outputs of 480 frames and 2 bytes a
// sample that makes 3840 bytes, and buffer(1, 1) begins at 2880.
DriverStream::DriverStream(std::shared_ptr<PcmOutput> output, const PcmFormat& format, int outputs,
                           int frames, const ASIOCallbacks* callbacks)
    : output_(std::move(output)),
      frame_bytes_(format.frame_bytes()),
      sample_bytes_(frame_bytes_ / format.channels),
      outputs_(outputs),
      frames_(frames),
      callbacks_(callbacks),
      buffers_(size_t{2} * outputs * frames * sample_bytes_, format.silence()),
      interleaved_(size_t{1} * frames * frame_bytes_, format.silence()) {}

bool DriverStream::Start() {
  if (lost_) return false;
  {
    std::lock_guard hold(switching_);
    running_ = true;
  }
  const auto feed = [this](int room) { return Feed(room); };
  const auto lose = [this] {
    lost_ = true;
    callbacks_->asioMessage(kAsioResetRequest, 0);
  };
  // The thread outlives Stop, so a later start only sets running_ again.
  if (!thread_) thread_.emplace(output_.get(), feed, lose);
  return true;
}

void DriverStream::Stop() {
  std::lock_guard hold(switching_);
  running_ = false;
}

HRESULT DriverStream::Feed(int room) {
  while (room > 0) {
    if (unplayed_ == 0 && !SwitchBuffers()) return output_->PlayGap(room, PcmOutput::Gap::kPause);
    const int frames = std::min(room, unplayed_);
    // With 180 of 480 frames unplayed, this goes on at frame 300.
    const HRESULT result =
        output_->Play(&interleaved_[(frames_ - unplayed_) * frame_bytes_], frames);
    if (FAILED(result)) return result;
    unplayed_ -= frames;
    room -= frames;
  }
  latency_us_ = output_->latency().InMicroseconds();
  return S_OK;
}

bool DriverStream::SwitchBuffers() {
  {
    // Held during the callback, so that Stop waits for one under way.
    std::lock_guard hold(switching_);
    if (!running_) return false;
    callbacks_->bufferSwitch(half_);
  }
  Interleave();
  unplayed_ = frames_;
  half_ ^= 1;
  return true;
}

void DriverStream::Interleave() {
  constexpr decltype(&Spread<1>) kSpread[] = {&Spread<1>, &Spread<2>, &Spread<3>, &Spread<4>};
  for (int output = 0; output < outputs_; ++output) {
    // Channels from outputs_ on are not written and keep the silence of the constructor.
    kSpread[sample_bytes_ - 1](buffer(output, half_), frames_,
                               &interleaved_[output * sample_bytes_], frame_bytes_);
  }
}

}  // namespace sound
