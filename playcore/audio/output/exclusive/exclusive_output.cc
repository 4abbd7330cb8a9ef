/*
 * Holds the waiting, pausing and ending that the exclusive outputs share. Write appends to
 * `unwritten_`, and AdvanceLocked moves what fits into the derived output's queue and starts the
 * device when enough is there. Write and Drain repeat that step every few milliseconds, and let go
 * of the lock between steps so that Pause and Reset can break in.
 */
#include "playcore/audio/output/exclusive/exclusive_output.h"

#include <algorithm>
#include <chrono>
#include <limits>

namespace playcore {
namespace {

// The device's thread wakes nobody. The renderer's pacing makes waits rare.
constexpr std::chrono::milliseconds kLookInterval(5);

}  // namespace

HRESULT ExclusiveOutput::Open(int sample_rate, int channels, int bits_per_sample, bool is_float) {
  std::lock_guard hold(lock_);
  stream_ = {sample_rate, channels, bits_per_sample, is_float};
  const HRESULT result = OpenDevice();
  open_ = SUCCEEDED(result);
  return result;
}

// ---- State

HRESULT ExclusiveOutput::StartIfReady() {
  std::lock_guard hold(lock_);
  paused_ = false;
  changed_.notify_all();
  return open_ ? StartLocked() : E_FAIL;
}

HRESULT ExclusiveOutput::StartLocked() {
  // A full queue counts as ready even below the output's own threshold: no more can come in, and a
  // write would wait forever.
  const bool ready = draining_ || FreeFrames() == 0 || HasEnoughToStart();
  return ready && !paused_ ? StartDevice() : S_OK;
}

HRESULT ExclusiveOutput::Pause() {
  std::lock_guard hold(lock_);
  paused_ = true;
  changed_.notify_all();
  return StopDevice();
}

HRESULT ExclusiveOutput::Reset() {
  std::lock_guard hold(lock_);
  // Clearing `draining_` ends a Drain on another thread, once the notification wakes it.
  paused_ = draining_ = unheard_ = false;
  unwritten_.clear();
  changed_.notify_all();
  const HRESULT result = StopDevice();
  ClearQueue();
  return result;
}

// ---- Sound

HRESULT ExclusiveOutput::Write(const void* data, int bytes) {
  std::unique_lock hold(lock_);
  if (!open_) return E_POINTER;
  const char* first = static_cast<const char*>(data);
  // A torn frame would shift the channels of all that follows.
  unwritten_.insert(unwritten_.end(), first, first + bytes - bytes % stream_.frame_bytes());
  unheard_ = true;
  // The condition is looked at before any wait, so a write that fits returns at once. A pause ends
  // the write too: the rest stays in `unwritten_`, ahead of what the next write brings.
  do {
    const HRESULT result = AdvanceLocked();
    if (FAILED(result)) {
      unwritten_.clear();
      return result;
    }
  } while (
      !changed_.wait_for(hold, kLookInterval, [this] { return unwritten_.empty() || paused_; }));
  return S_OK;
}

HRESULT ExclusiveOutput::AdvanceLocked() {
  HRESULT result = CheckDevice();
  if (FAILED(result)) return result;
  const int frame_bytes = stream_.frame_bytes();
  const int frames = std::min(static_cast<int>(unwritten_.size() / frame_bytes), FreeFrames());
  if (frames > 0) {
    result = Enqueue(unwritten_.data(), frames);
    if (FAILED(result)) return result;
    unwritten_.erase(unwritten_.begin(), unwritten_.begin() + frames * frame_bytes);
  }
  return StartLocked();
}

void ExclusiveOutput::Drain() {
  std::unique_lock hold(lock_);
  // Without new sound there is nothing to wait for, and the device isn't touched.
  draining_ = unheard_;
  while (draining_) {
    if (paused_) {
      // No time limit, as only StartIfReady or Reset can change anything here.
      changed_.wait(hold);
    } else if (FAILED(AdvanceLocked()) || (unwritten_.empty() && PlayOut())) {
      draining_ = unheard_ = false;
      StopDevice();
    } else {
      changed_.wait_for(hold, kLookInterval);
    }
  }
}

int ExclusiveOutput::GetFreeSpace() {
  std::lock_guard hold(lock_);
  // Bytes that still wait for room count as taken. If they exceed the room, the answer is 0.
  const int64_t bytes = int64_t{FreeFrames()} * stream_.frame_bytes() - std::ssize(unwritten_);
  return static_cast<int>(std::clamp<int64_t>(bytes, 0, std::numeric_limits<int>::max()));
}

// ---- Volume

HRESULT ExclusiveOutput::SetVolume(LONG volume) {
  volume_ = volume;
  return S_OK;
}

HRESULT ExclusiveOutput::GetVolume(LONG* volume) {
  if (!volume) return S_FALSE;
  *volume = volume_;
  return S_OK;
}

}  // namespace playcore
