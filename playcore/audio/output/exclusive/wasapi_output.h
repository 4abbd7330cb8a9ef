// Plays on an endpoint in exclusive mode. The thread "WASAPI_Render" moves the sound from a
// ring of one second into the device's buffer.
#pragma once

#include <optional>

#include "platform/base/lock.h"
#include "playcore/audio/output/exclusive/exclusive_output.h"
#include "playcore/audio/output/exclusive/wasapi_device.h"
#include "playcore/audio/output/sample_convert.h"
#include "playcore/audio/ring_buffer.h"
#include "playcore/common/se_translated_thread.h"

namespace playcore {

// Takes 8, 16, 24 and 32 bits, and converts them only where the endpoint refuses them. It
// plays once five buffers or half the ring are queued. When the device fails, every Write
// answers with that failure until the next start. The endpoint is free once the object is gone.
class WASAPIOutput final : public ExclusiveOutput {
 public:
  // An index into GetWasapiEndpointNames.
  explicit WASAPIOutput(int endpoint) : endpoint_(endpoint) {}
  ~WASAPIOutput() override { StopDevice(); }

 private:
  HRESULT OpenDevice() override;
  HRESULT CheckDevice() override { return render_error_; }
  int FreeFrames() override;
  HRESULT Enqueue(const void* data, int frames) override;
  void ClearQueue() override;
  bool HasEnoughToStart() override;
  HRESULT StartDevice() override;
  HRESULT StopDevice() override;
  bool PlayOut() override;

  int HeldFrames();

  // On the render thread.
  void RenderTask();
  HRESULT RenderLoop();
  bool WaitForTurn();
  HRESULT RenderTurn();
  HRESULT FillBuffer(int frames);
  HRESULT FollowLastSound();

  const int endpoint_;
  base::WaitableEvent wake_{false, false};  // by the device, or for a stop
  WasapiDevice device_;
  std::optional<SampleConvert> converter_;

  base::Lock ring_lock_;
  std::optional<zenmo::RingBuffer> ring_;  // in the device's format

  std::atomic<bool> stopping_{false};
  std::atomic<bool> ending_{false};  // nothing follows what the ring holds
  std::atomic<bool> played_out_{false};
  base::TimeTicks emptied_;  // when the device had taken the last sound
  std::atomic<HRESULT> render_error_{S_OK};
  SETranslatedThread thread_{"WASAPI_Render"};
};

}  // namespace playcore
