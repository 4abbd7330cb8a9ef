// What the outputs share that have a card for themselves: how they wait, pause and end.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <vector>

#include "platform/sound/pcm_format.h"
#include "playcore/audio/output/i_output.h"

namespace playcore {

// A derived output has a queue of about a second, which a thread of the device empties.
// That thread never takes this class's lock. There is no balance.
class ExclusiveOutput : public IOutput {
 public:
  HRESULT Open(int sample_rate, int channels, int bits_per_sample, bool is_float) final;

  HRESULT StartIfReady() final;
  HRESULT Pause() final;
  HRESULT Reset() final;

  HRESULT Write(const void* data, int bytes) final;
  // Also when the device has failed.
  void Drain() final;
  int GetFreeSpace() final;

  HRESULT SetVolume(LONG volume) final;
  HRESULT GetVolume(LONG* volume) final;
  HRESULT SetPan(LONG) final { return S_FALSE; }
  HRESULT GetPan(LONG*) final { return S_FALSE; }

 protected:
  const sound::PcmFormat& stream() const { return stream_; }
  LONG volume() const { return volume_; }  // any thread
  bool is_paused() const { return paused_; }

 private:
  // All of these are called under the lock; only OpenDevice, FreeFrames, StopDevice and
  // ClearQueue without an open device.
  virtual HRESULT OpenDevice() = 0;
  // Before each attempt to queue. A failure ends the write.
  virtual HRESULT CheckDevice() = 0;
  virtual int FreeFrames() = 0;
  // Frames in the stream's format, which fit.
  virtual HRESULT Enqueue(const void* data, int frames) = 0;
  virtual void ClearQueue() = 0;
  virtual bool HasEnoughToStart() = 0;
  // Both do nothing the second time.
  virtual HRESULT StartDevice() = 0;
  virtual HRESULT StopDevice() = 0;
  // Asked again and again at the stream's end, while the device runs. True when all was heard.
  virtual bool PlayOut() = 0;

  // Queues what fits of `unwritten_`, and starts the device when it is time.
  HRESULT AdvanceLocked();
  HRESULT StartLocked();

  sound::PcmFormat stream_;
  std::atomic<LONG> volume_{0};

  std::mutex lock_;  // not held in a wait
  std::condition_variable changed_;
  bool open_ = false;
  bool paused_ = false;
  bool draining_ = false;
  bool unheard_ = false;         // something was written since the last reset or drain
  std::vector<char> unwritten_;  // what waits for room
};

}  // namespace playcore
