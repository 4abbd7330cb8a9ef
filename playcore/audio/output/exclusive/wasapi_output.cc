/*
 * Plays queued sound through a render thread that moves it from a ring into the device's buffer.
 * The writing side converts samples where the device's format differs and puts them into the ring
 * under ring_lock_. The thread wakes by the device's event or after half a buffer's time, and
 * fills what the device has free. Atomic flags tell it to stop or to play out the rest; it answers
 * through render_error_ and played_out_. OpenDevice comes before all playing, since it sets up the
 * device and the ring.
 */
#include "playcore/audio/output/exclusive/wasapi_output.h"

#include <algorithm>
#include <cstring>

#include "common/pcm_conversion.h"
#include "platform/sound/endpoints/real_time_priority.h"
#include "platform/win32/com.h"
#include "playcore/common/samples/sample_volume.h"
#include "playcore/common/structured_exception.h"

namespace playcore {
namespace {

constexpr int kBuffersToStart = 5;
// Beyond the latency: a card that got only a short sound starts when silence has filled it up.
constexpr int64_t kEndMarginUs = 20'000;

}  // namespace

HRESULT WASAPIOutput::OpenDevice() {
  if (!zenmo::IsSupportedSampleBits(stream().bits)) return AUDCLNT_E_UNSUPPORTED_FORMAT;
  const HRESULT result = OpenWasapiDevice(endpoint_, stream(), &wake_, &device_);
  if (FAILED(result)) return result;
  const sound::PcmFormat& format = device_.format;
  if (format != stream()) converter_.emplace(SampleConvert::FormatOf(format.bits, format.is_float));
  // A ring smaller than the buffer would never fill it.
  ring_.emplace(std::max(format.sample_rate, 2 * device_.buffer_frames) * format.frame_bytes());
  return result;
}

// ---- The ring

int WASAPIOutput::FreeFrames() {
  base::AutoLock hold(ring_lock_);
  // Frames count the same in the stream and in the device, whose formats differ in the samples
  // alone. Before OpenDevice there is no ring and so no space.
  return ring_ ? ring_->Free() / device_.format.frame_bytes() : 0;
}

int WASAPIOutput::HeldFrames() {
  base::AutoLock hold(ring_lock_);
  return ring_->Used() / device_.format.frame_bytes();
}

HRESULT WASAPIOutput::Enqueue(const void* data, int frames) {
  // Done before the lock is taken, so the render thread doesn't wait for a conversion.
  if (converter_) {
    int samples = 0;
    data = converter_->Convert(data, frames * stream().frame_bytes(), stream().bits,
                               stream().is_float, &samples);
    if (!data) return E_FAIL;
  }
  base::AutoLock hold(ring_lock_);
  ring_->Write(data, frames * device_.format.frame_bytes());
  return S_OK;
}

void WASAPIOutput::ClearQueue() {
  base::AutoLock hold(ring_lock_);
  if (ring_) ring_->Reset();
}

// ---- Starting and stopping

bool WASAPIOutput::HasEnoughToStart() {
  const int held = HeldFrames();
  // The second condition is for large buffers: five of 9000 frames are 45000, more than a ring of
  // 44100 holds. There it starts at 22050 frames, when as much is held as is free.
  return held >= kBuffersToStart * device_.buffer_frames || held >= FreeFrames();
}

HRESULT WASAPIOutput::StartDevice() {
  if (thread_.IsRunning()) return S_OK;
  // Left over from the last run, stopping_ would end the new loop at its first wait. The reset
  // comes before the thread starts, which reads these.
  stopping_ = ending_ = played_out_ = false;
  emptied_ = {};
  wake_.Reset();
  render_error_ = S_OK;
  if (!thread_.StartWithOptions({base::MessageLoop::TYPE_IO})) return E_FAIL;
  thread_.task_runner()->PostTask(FROM_HERE, [this] { RenderTask(); });
  return S_OK;
}

HRESULT WASAPIOutput::StopDevice() {
  // Set before the signal, so that the thread sees it when it wakes. Stop then waits for the task
  // to end.
  stopping_ = true;
  wake_.Signal();
  thread_.Stop();
  return S_OK;
}

// Doesn't wait: the caller asks again until the answer is true. ending_ stays set until the next
// StartDevice.
bool WASAPIOutput::PlayOut() {
  ending_ = true;
  return played_out_;
}

// ---- The render thread

void WASAPIOutput::RenderTask() {
  const sound::RealTimePriority priority;
  try {
    render_error_ = RenderLoop();
  } catch (const StructuredException& fault) {
    render_error_ = E_FAIL;
    ReportException(fault);
  }
}

HRESULT WASAPIOutput::RenderLoop() {
  if (FAILED(CoInitialize(nullptr))) return E_FAIL;
  BYTE* buffer = nullptr;
  // One buffer of silence goes in before Start, so the device has something to play until the
  // first turn.
  HRESULT result = device_.render_client->GetBuffer(device_.buffer_frames, &buffer);
  if (SUCCEEDED(result)) {
    result =
        device_.render_client->ReleaseBuffer(device_.buffer_frames, AUDCLNT_BUFFERFLAGS_SILENT);
  }
  if (SUCCEEDED(result)) result = device_.client->Start();
  while (SUCCEEDED(result) && WaitForTurn()) result = RenderTurn();
  device_.client->Stop();
  CoUninitialize();
  return result;
}

bool WASAPIOutput::WaitForTurn() {
  if (device_.by_event) {
    wake_.Wait();
  } else {
    // 9000 frames at 44100 Hz last 204 ms, so it looks every 102 ms. At least 1 ms keeps a tiny
    // buffer from turning this into a busy loop; a stop cuts the wait short.
    const int64_t half_buffer = device_.buffer_frames * 1000LL / device_.format.sample_rate / 2;
    wake_.TimedWait(base::TimeDelta::FromMilliseconds(std::max<int64_t>(half_buffer, 1)));
  }
  return !stopping_;
}

HRESULT WASAPIOutput::RenderTurn() {
  ULONG padding = 0;
  const HRESULT result = device_.client->GetCurrentPadding(&padding);
  if (FAILED(result)) return result;
  const int frames = device_.buffer_frames - static_cast<int>(padding);
  // An event asks for a whole buffer, unless it is out of date.
  if (frames == 0 || (device_.by_event && padding > 0)) return S_OK;

  const bool ending = ending_;  // first: the ring then holds all that is left
  const int held = HeldFrames();
  // With 441 frames free and 200 held, nothing is written until more arrives. At the end the 200
  // go out, followed by 241 of silence.
  if (held >= frames || (ending && held > 0)) return FillBuffer(frames);
  return ending && padding == 0 ? FollowLastSound() : S_OK;
}

HRESULT WASAPIOutput::FillBuffer(int frames) {
  const sound::PcmFormat& format = device_.format;
  BYTE* buffer = nullptr;
  const HRESULT result = device_.render_client->GetBuffer(frames, &buffer);
  if (FAILED(result)) return result;
  const int bytes = frames * format.frame_bytes();
  int read;
  {
    base::AutoLock hold(ring_lock_);
    read = ring_->Read(buffer, bytes);
  }
  // The ring may give less than was asked for, at the end or when ClearQueue came in between.
  std::memset(buffer + read, format.silence(), bytes - read);
  // Applied here and not in Enqueue, so a new volume needn't wait for the ring to play out.
  ApplyAttenuation(buffer, frames * format.channels, volume(), format.bits, format.is_float);
  return device_.render_client->ReleaseBuffer(frames, 0);
}

HRESULT WASAPIOutput::FollowLastSound() {
  const base::TimeTicks now = base::TimeTicks::Now();
  if (emptied_.is_null()) emptied_ = now;
  REFERENCE_TIME latency = 0;
  const HRESULT result = device_.client->GetStreamLatency(&latency);
  // The latency is in units of 100 ns: 100,000 are 10,000 µs, and with the margin the end comes
  // 30,000 µs after emptied_.
  played_out_ = (now - emptied_).InMicroseconds() >= latency / 10 + kEndMarginUs;
  return result;
}

}  // namespace playcore
