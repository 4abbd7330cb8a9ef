// How much of a song is read but not played yet, and when a slow stream has to
// pause for more.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

#include "platform/win32/unknown.h"

namespace playcore {

// Called on the splitter's threads: implementations only post.
struct IBufferingEventListener : IUnknown {
  virtual void BufferingStarted() = 0;
  virtual void BufferingStopped() = 0;

 protected:
  ~IBufferingEventListener() = default;
};

// Times are in units of 100 ns. From any thread.
struct IBufferingControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("590AECD3-7BE4-4408-AC73-3298EE1F33A2");

  // What has to be buffered before the sound goes on after a stall.
  virtual int64_t GetBufferingDuration() = 0;
  virtual int64_t GetBufferedDuration() = 0;
  virtual int64_t GetTotalDuration() = 0;
  // What is read ahead after a seek, before the first packet goes out.
  virtual int64_t GetPrebufferDuration() = 0;
  // For all splitters. At least 4 s: a smaller value sets these and answers
  // E_INVALIDARG.
  virtual HRESULT SetBufferingDuration(int64_t duration) = 0;
  // The listener isn't counted: take it away with null before it goes. Once that
  // returns it isn't called any more. A stream that is wholly available keeps none.
  virtual void SetListener(IBufferingEventListener* listener) = 0;

 protected:
  ~IBufferingControl() = default;
};

// The part of a splitter that keeps the marks. One stream, the reference,
// drives them all.
class BufferingControl : public IBufferingControl {
 public:
  int64_t GetBufferingDuration() override;
  int64_t GetBufferedDuration() override;
  int64_t GetTotalDuration() override { return ContainerDuration(); }
  int64_t GetPrebufferDuration() override;
  HRESULT SetBufferingDuration(int64_t duration) override;
  void SetListener(IBufferingEventListener* listener) override;

  // Sound has gone out, or a read waits for data: tells the listener when too
  // little is left.
  void CheckUnderrun();

  int32_t reference_stream() const { return reference_stream_; }
  void set_reference_stream(int32_t stream_number) { reference_stream_ = stream_number; }

  // The reference stream's packets on their way, by their stop times.
  void UpdatePreBufferedTime(int64_t stop) { pre_buffered_ = stop; }
  void UpdateConsumedTime(int64_t stop) { consumed_ = stop; }
  void UpdateDemuxedTime(int64_t stop);
  void UpdateDeliveredTime(int64_t stop);

 protected:
  BufferingControl() = default;
  virtual ~BufferingControl() = default;

  virtual int64_t ContainerDuration() = 0;
  // Unless the source says that all its data is there.
  virtual bool IsStreamIncomplete() = 0;

  // At the start of a run and of every seek.
  void Reset();
  void OnNewSegment();
  void OnEndOfStream();
  // While no more fits into memory there is enough, however short it lasts.
  void SetQueuesFull(bool full);
  void set_seeking(bool seeking) { seeking_ = seeking; }

  int64_t demuxed_time() const { return demuxed_; }
  int64_t pre_buffered_ahead() const { return pre_buffered_ - consumed_; }

 private:
  void StopBufferingLocked();

  // Each has one thread that writes it.
  std::atomic<int64_t> demuxed_{0};
  std::atomic<int64_t> delivered_{0};
  std::atomic<int64_t> consumed_{0};
  std::atomic<int64_t> pre_buffered_{0};
  std::atomic<bool> seeking_{false};
  std::atomic<int32_t> stalls_{0};
  std::atomic<int32_t> reference_stream_{1};

  // One thread sees too little, another one enough: without the lock the
  // listener could be left waiting for an end that has been.
  std::mutex mutex_;
  IBufferingEventListener* listener_ = nullptr;
  bool buffering_ = false;
  bool end_of_stream_ = false;
  bool queues_full_ = false;
};

}  // namespace playcore
