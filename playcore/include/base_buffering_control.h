// The part of a splitter that decides when a slow stream pauses and goes on. It is compiled
// into the player core's splitters and into those of a codec library alike.
#pragma once

#include <algorithm>
#include <atomic>
#include <mutex>

#include "common/unknown.h"
#include "playcore/include/buffering_control.h"
#include "playcore/include/player_settings.h"
#include "playcore/include/source_stream.h"

// It keeps marks: how far the packets have come on their way, by their stop times from the
// beginning of the run. The splitter's threads move them, each mark by one thread at a time.
//
// The stream gets it as an IAsyncCallback; QueryInterface doesn't answer that.
class BufferingControl : public IBufferingControl, public IAsyncCallback {
 public:
  using IBufferingControl::kIid;
  // The same for both interfaces.
  HRESULT QueryInterface(REFIID iid, void** out) override = 0;
  ULONG AddRef() override = 0;
  ULONG Release() override = 0;

  int64_t GetBufferingDuration() override { return stalls_ <= 1 ? InitialBuffer() : FullBuffer(); }
  int64_t GetBufferedDuration() override { return demuxed_ - delivered_ + pre_buffered_ahead(); }
  int64_t GetTotalDuration() override { return ContainerDuration(); }
  int64_t GetPrebufferDuration() override {
    return stalls_ <= 1 ? InitialBuffer() : kPrebufferAfterStalls;
  }

  HRESULT SetBufferingDuration(int64_t duration) override {
    const auto span = base::TimeDelta::FromMicroseconds(std::max(duration, kShortestBuffer) / 10);
    if (PlayerSettings* all = settings()) all->SetBufferDuration(span);
    return duration < kShortestBuffer ? E_INVALIDARG : S_OK;
  }

  void SetListener(IBufferingEventListener* listener) override {
    if (listener && !IsStreamIncomplete()) return;
    std::lock_guard hold(mutex_);
    listener_ = listener;
  }

  // IAsyncCallback: a read waits for data.
  HRESULT Invoke(int) override {
    CheckUnderrun();
    return S_OK;
  }

  // Sound has gone out, or a read waits for data: tells the listener when too
  // little is left.
  void CheckUnderrun() {
    std::lock_guard hold(mutex_);
    if (!listener_ || queues_full_ || (GetBufferedDuration() >= kUnderrun && !seeking_)) return;
    if (!buffering_ && !end_of_stream_) listener_->BufferingStarted();
    ++stalls_;
    buffering_ = true;
  }

  void UpdatePreBufferedTime(int64_t stop) { pre_buffered_ = stop; }
  void UpdateConsumedTime(int64_t stop) { consumed_ = stop; }
  void UpdateDemuxedTime(int64_t stop) {
    demuxed_ = stop;
    std::lock_guard hold(mutex_);
    if (buffering_ && GetBufferedDuration() > GetBufferingDuration()) StopBufferingLocked();
  }
  void UpdateDeliveredTime(int64_t stop) {
    delivered_ = stop;
    CheckUnderrun();
  }

 protected:
  BufferingControl() = default;
  virtual ~BufferingControl() = default;

  virtual int64_t ContainerDuration() = 0;
  // Null in a codec library that no player core has loaded: the defaults hold then.
  virtual PlayerSettings* settings() = 0;

  // The two durations of the settings.
  int64_t InitialBuffer() {
    const PlayerSettings* all = settings();
    return Units(all ? all->GetInitialBufferDuration() : PlayerSettings::kInitialBufferDuration);
  }
  int64_t FullBuffer() {
    const PlayerSettings* all = settings();
    return Units(all ? all->GetBufferDuration() : PlayerSettings::kBufferDuration);
  }

  // At the start of a run and of every seek.
  void Reset() {
    std::lock_guard hold(mutex_);
    StopBufferingLocked();
    queues_full_ = end_of_stream_ = false;
    demuxed_ = delivered_ = consumed_ = pre_buffered_ = 0;
  }
  void OnNewSegment() {
    std::lock_guard hold(mutex_);
    end_of_stream_ = false;
    demuxed_ = delivered_ = 0;
  }
  void OnEndOfStream() {
    std::lock_guard hold(mutex_);
    end_of_stream_ = true;
    StopBufferingLocked();
  }
  // While no more fits into memory there is enough, however short it lasts.
  void SetQueuesFull(bool full) {
    std::lock_guard hold(mutex_);
    queues_full_ = full;
    if (full && buffering_) StopBufferingLocked();
  }
  void set_seeking(bool seeking) { seeking_ = seeking; }

  int64_t demuxed_time() const { return demuxed_; }
  int64_t delivered_time() const { return delivered_; }
  int64_t pre_buffered_ahead() const { return pre_buffered_ - consumed_; }

  // The source that the splitter is connected to, if that is still arriving; else null.
  scoped_refptr<ISourceStreamBuffering> arriving_;

 private:
  static constexpr int64_t kUnderrun = 6'000'000;
  static constexpr int64_t kShortestBuffer = 40'000'000;
  static constexpr int64_t kPrebufferAfterStalls = 10'000'000;

  static int64_t Units(base::TimeDelta span) { return span.InMicroseconds() * 10; }

  bool IsStreamIncomplete() {
    auto stream = zenmo::Query<ISourceStream>(arriving_);
    int64_t size = 0, arrived = 0;
    return stream && (FAILED(stream->GetSize(&size)) ||
                      FAILED(arriving_->GetBufferedAhead(0, &arrived)) || arrived != size);
  }

  void StopBufferingLocked() {
    buffering_ = false;
    if (listener_) listener_->BufferingStopped();
  }

  std::atomic<int64_t> demuxed_{0};
  std::atomic<int64_t> delivered_{0};
  std::atomic<int64_t> consumed_{0};
  std::atomic<int64_t> pre_buffered_{0};
  std::atomic<bool> seeking_{false};
  std::atomic<int32_t> stalls_{0};

  // One thread sees too little, another one enough: without the lock the
  // listener could be left waiting for an end that has been.
  std::mutex mutex_;
  IBufferingEventListener* listener_ = nullptr;
  bool buffering_ = false;
  bool end_of_stream_ = false;
  bool queues_full_ = false;
};
