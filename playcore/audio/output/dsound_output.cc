/*
 * Keeps a looping DirectSound buffer filled ahead of the play cursor. Sound first goes into a
 * waiting list, from which it is copied into the ring as the cursor frees space, and playback
 * begins by itself once enough is queued. Open has to succeed before the other calls, which use
 * the buffer it creates. Writing, draining and changes of state share one lock; a call that waits
 * for space releases it meanwhile, so a pause or reset from another thread can end the wait.
 */
#include "playcore/audio/output/dsound_output.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <iterator>

#include "playcore/audio/output/wave_format.h"

namespace playcore {
namespace {

using namespace std::chrono_literals;

// Between what is written and the play cursor.
constexpr int kGap = 1024;
constexpr auto kSpaceInterval = 5ms;

}  // namespace

// ---- Opening

HRESULT DSoundOutput::Open(int sample_rate, int channels, int bits_per_sample, bool is_float) {
  const int64_t second = int64_t{sample_rate} * (bits_per_sample / 8) * channels;
  if (second <= 0 || second > (1 << 30)) return E_INVALIDARG;
  // Rounded up to a multiple of 1024 beyond one second: 44100 Hz in 16 bit stereo has 176400
  // bytes, which gives 173 * 1024 = 177152. The limit above keeps this within an int.
  size_ = static_cast<int>((second / 1024 + 1) * 1024);
  frame_size_ = bits_per_sample / 8 * channels;
  // 8 bit PCM is unsigned and has its zero level in the middle.
  silence_ = bits_per_sample == 8 ? 0x80 : 0;

  HRESULT result = DirectSoundCreate8(nullptr, device_.Receive(), nullptr);
  if (SUCCEEDED(result)) result = device_->SetCooperativeLevel(nullptr, DSSCL_PRIORITY);
  if (FAILED(result)) return result;

  result = CreateBuffer({sample_rate, channels, bits_per_sample, is_float});
  return FAILED(result) ? result : Reset();
}

// Devices differ in how they want a format told, and in whether they have
// hardware buffers.
HRESULT DSoundOutput::CreateBuffer(const sound::PcmFormat& format) {
  const WAVEFORMATEX plain = PlainWaveFormat(format);
  const WAVEFORMATEXTENSIBLE extended = ExtensibleWaveFormat(format);
  const struct {
    DWORD location;
    const WAVEFORMATEX* format;
  } attempts[] = {{DSBCAPS_LOCHARDWARE, &plain},
                  {DSBCAPS_LOCHARDWARE, &extended.Format},
                  {DSBCAPS_LOCSOFTWARE, &extended.Format}};
  HRESULT result = E_FAIL;
  for (const auto& attempt : attempts) {
    DSBUFFERDESC description;
    description.dwFlags = DSBCAPS_GETCURRENTPOSITION2 | DSBCAPS_GLOBALFOCUS | DSBCAPS_STICKYFOCUS |
                          DSBCAPS_CTRLVOLUME | DSBCAPS_CTRLPAN | attempt.location;
    description.dwBufferBytes = size_;
    description.lpwfxFormat = attempt.format;
    result = device_->CreateSoundBuffer(&description, buffer_.Receive(), nullptr);
    if (SUCCEEDED(result)) break;
  }
  return result;
}

// ---- State

HRESULT DSoundOutput::StartIfReady() {
  Hold hold(lock_);
  paused_ = false;
  changed_.notify_all();
  return StartLocked();
}

HRESULT DSoundOutput::StartLocked() {
  if (playing_ || paused_) return S_OK;
  HRESULT result = FollowPlayCursorLocked();
  if (FAILED(result)) return result;
  // Of 177152 bytes more than 17715 have to be queued, about 100 ms. Too little is no failure: the
  // next write tries again.
  if (queued_ <= size_ / 10) return S_OK;
  result = buffer_->Play(0, 0, DSBPLAY_LOOPING);
  playing_ = SUCCEEDED(result);
  if (!playing_) {
    buffer_->Stop();
    buffer_->SetCurrentPosition(0);
  }
  return result;
}

// The queue and the waiting sound stay as they are, so the sound can go on where it stopped. A
// waiting Write returns early and leaves its rest in `unwritten_`.
HRESULT DSoundOutput::Pause() {
  Hold hold(lock_);
  playing_ = false;
  paused_ = true;
  changed_.notify_all();
  return buffer_->Stop();
}

HRESULT DSoundOutput::Reset() {
  Hold hold(lock_);
  playing_ = paused_ = false;
  changed_.notify_all();
  // A Write waiting for space then finds nothing left to queue and returns.
  unwritten_.clear();
  write_offset_ = play_cursor_ = queued_ = 0;
  buffer_->Stop();
  buffer_->SetCurrentPosition(0);
  return CopyLocked(0, nullptr, size_);
}

// ---- Sound

HRESULT DSoundOutput::Write(const void* data, int bytes) {
  Hold hold(lock_);
  const char* first = static_cast<const char*>(data);
  // A torn frame would shift the channels of all that follows.
  unwritten_.insert(unwritten_.end(), first, first + bytes - bytes % frame_size_);
  return QueueUnwritten(&hold);
}

// Silence behind the sound, until its end has passed the play cursor. The
// buffer goes on playing silence.
void DSoundOutput::Drain() {
  Hold hold(lock_);
  const auto wait_for_start = [&] { changed_.wait(hold, [this] { return !paused_; }); };
  wait_for_start();
  if (!playing_) return;
  // The ring takes at most size_ - kGap bytes. When a whole size_ of silence has gone in, the last
  // of the sound must therefore have been played.
  unwritten_.insert(unwritten_.end(), size_, silence_);
  while (SUCCEEDED(QueueUnwritten(&hold)) && !unwritten_.empty()) wait_for_start();
}

HRESULT DSoundOutput::QueueUnwritten(Hold* hold) {
  for (;;) {
    // The order matters: the free space is only right once the cursor has been followed, and the
    // start counts what has just been queued.
    HRESULT result = FollowPlayCursorLocked();
    if (SUCCEEDED(result)) result = QueueWhatFitsLocked();
    if (SUCCEEDED(result)) result = StartLocked();
    if (FAILED(result) || unwritten_.empty() || paused_) return result;
    changed_.wait_for(*hold, kSpaceInterval);
  }
}

HRESULT DSoundOutput::QueueWhatFitsLocked() {
  const int chunk = std::min(static_cast<int>(unwritten_.size()), FreeBytesLocked());
  if (chunk == 0) return S_OK;
  const HRESULT result = CopyLocked(write_offset_, unwritten_.data(), chunk);
  if (FAILED(result)) return result;
  unwritten_.erase(unwritten_.begin(), unwritten_.begin() + chunk);
  write_offset_ = (write_offset_ + chunk) % size_;
  queued_ += chunk;
  return S_OK;
}

int DSoundOutput::GetFreeSpace() {
  Hold hold(lock_);
  if (FAILED(FollowPlayCursorLocked())) return 0;
  return std::max(FreeBytesLocked() - static_cast<int>(unwritten_.size()), 0);
}

HRESULT DSoundOutput::CopyLocked(int offset, const char* data, int bytes) {
  // A range across the end of the ring comes back in two regions: 400 bytes at offset 177000 of
  // 177152 are 152 there and 248 at the front.
  void* regions[2] = {};
  DWORD sizes[2] = {};
  const auto lock = [&] {
    return buffer_->Lock(offset, bytes, &regions[0], &sizes[0], &regions[1], &sizes[1], 0);
  };
  HRESULT result = lock();
  if (result == DSERR_BUFFERLOST && SUCCEEDED(buffer_->Restore())) result = lock();
  if (FAILED(result)) return result;
  for (int i = 0; i < 2; ++i) {
    if (!regions[i]) continue;
    if (data) {
      std::memcpy(regions[i], data, sizes[i]);
      data += sizes[i];
    } else {
      std::memset(regions[i], silence_, sizes[i]);
    }
  }
  return buffer_->Unlock(regions[0], sizes[0], regions[1], sizes[1]);
}

// ---- The ring

HRESULT DSoundOutput::FollowPlayCursorLocked() {
  DWORD play = 0, write = 0;
  const HRESULT result = buffer_->GetCurrentPosition(&play, &write);
  if (FAILED(result)) return result;
  // Taken around the ring: from 177000 to 100 it is 252 when the size is 177152. Only progress
  // within one turn can be seen.
  const auto distance = [this](int from, int to) { return (to - from + size_) % size_; };
  queued_ -= distance(play_cursor_, static_cast<int>(play));
  play_cursor_ = static_cast<int>(play);
  if (queued_ < 0) {
    // The device has run past the end: the queue begins anew before it.
    write_offset_ = static_cast<int>(write);
    queued_ = distance(play_cursor_, write_offset_);
  }
  return S_OK;
}

int DSoundOutput::FreeBytesLocked() const {
  // The gap keeps new sound from catching up with the play cursor from behind. Rounding down to
  // whole frames keeps a copy from ending inside one.
  const int free = size_ - queued_ - kGap;
  return std::max(free - free % frame_size_, 0);
}

}  // namespace playcore
