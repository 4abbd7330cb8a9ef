// Plays what a source gives, on a thread of its own.
#pragma once

#include <atomic>
#include <memory>
#include <thread>
#include <vector>

#include "platform/sound/pcm_device.h"

namespace sound {

// Its calls come from the stream's thread.
class PcmSource {
 public:
  // Fills up to `frames` frames and tells how many. It may not wait.
  virtual int Read(void* buffer, int frames) = 0;
  // The device has the frames of the last Read; the last of them is heard after
  // `latency`.
  virtual void OnPlayed(int frames, base::TimeDelta latency) {}
  // The device is gone. Nothing follows.
  virtual void OnDeviceLost(HRESULT error) = 0;

 protected:
  ~PcmSource() = default;
};

// Volume and balance as IBasicAudio has them. Any thread may change them: they
// act on what is heard next, not on what follows it in a queue.
struct PcmLevels {
  std::atomic<LONG> volume{0};
  std::atomic<LONG> balance{0};
};

// A device gets mono sound on two channels, so that the balance acts on it, too.
//
// One thread at a time uses it; not the source, from its calls.
class PcmStream {
 public:
  // What the device is asked for.
  static PcmFormat DeviceFormat(PcmFormat format);

  // Source and levels must outlive the stream. Null and a failure when the
  // device doesn't open.
  static std::unique_ptr<PcmStream> Open(PcmDevice* device, const PcmFormat& format,
                                         PcmSource* source, const PcmLevels* levels,
                                         HRESULT* result);
  PcmStream(std::unique_ptr<PcmOutput> output, const PcmFormat& format, PcmSource* source,
            const PcmLevels* levels);
  // The source isn't called any more after it.
  ~PcmStream();

  // A new stream is paused. While it is, the device plays silence.
  void Start();
  // No Read or OnPlayed is under way when it returns.
  void Pause();

 private:
  void Run();
  HRESULT PlaySome();

  const std::unique_ptr<PcmOutput> output_;
  const PcmFormat format_;  // the source's
  const PcmFormat device_format_;
  PcmSource* const source_;
  const PcmLevels* const levels_;

  std::atomic<bool> playing_{false};
  std::atomic<bool> reading_{false};
  std::atomic<bool> closing_{false};
  std::vector<BYTE> buffer_;  // the thread's own
  std::thread thread_;
};

}  // namespace sound
