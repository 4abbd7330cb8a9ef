// The buffer of an audio client, and its way to the device.
#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>

#include "platform/base/waitable_event.h"
#include "platform/sound/endpoints/device_thread.h"
#include "platform/sound/pcm_queue.h"

namespace sound {

// The device takes from the buffer whenever it has room, also while the stream is stopped.
// What isn't there in time becomes a gap. One thread at a time uses it.
class ClientStream {
 public:
  ClientStream(std::shared_ptr<PcmOutput> output, const PcmFormat& format, int buffer_frames);
  ~ClientStream();

  // `empty` may be null. It is signalled in each turn that leaves the buffer empty, and when
  // the device is lost.
  void Start(base::WaitableEvent* empty);
  void Stop() { running_ = false; }
  // Sound has to fit. Null is silence, and counts only when the buffer is empty.
  void Add(const void* data, int frames);

  int padding() const;
  bool is_running() const { return running_; }
  bool is_lost() const { return lost_; }
  base::TimeDelta latency() const { return base::TimeDelta::FromMicroseconds(latency_us_); }

 private:
  HRESULT Feed(int room);
  bool WaitForFrames();
  // Tells how many it has played.
  HRESULT PlayFromBuffer(int room, int* frames);
  void Signal();

  const std::shared_ptr<PcmOutput> output_;
  const PcmFormat format_;

  // The silence comes first.
  std::atomic<int> silence_{0};
  PcmQueue sound_;
  std::vector<BYTE> taken_;  // the device thread's own

  std::mutex mutex_;  // only for the wait
  std::condition_variable added_;
  bool closing_ = false;

  base::WaitableEvent* empty_ = nullptr;
  std::atomic<bool> running_{false};
  std::atomic<bool> lost_{false};
  std::atomic<int64_t> latency_us_{0};
  std::optional<DeviceThread> thread_;  // from the first start
};

}  // namespace sound
