/*
 * Plays a block of memory in an endless loop on the default PCM device while callers write into
 * it. CreateSoundBuffer checks the format with the device and opens a stream, whose thread then
 * pulls bytes through Read. Callers work under a mutex that Read doesn't take; the two sides meet
 * in atomics: the cursor, a write counter and a flag for a lost device. After a loss, Lock and
 * Play fail until Restore has succeeded.
 */
#include "platform/sound/renderers/direct_sound.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <vector>

#include "common/unknown.h"
#include "platform/sound/pcm_stream.h"

namespace {

using sound::PcmFormat;

// The device's thread reads at the play cursor and moves it on, for ever.
class SoundBuffer : public zenmo::Implements<IDirectSoundBuffer>, private sound::PcmSource {
 public:
  SoundBuffer(std::shared_ptr<sound::PcmDevice> device, const PcmFormat& format, size_t bytes)
      : device_(std::move(device)), format_(format), memory_(bytes) {}
  ~SoundBuffer() override { stream_ = nullptr; }

  // Opens the device, or opens it again when it was lost.
  HRESULT Restore() override {
    std::lock_guard hold(mutex_);
    const HRESULT result = Reopen();
    if (FAILED(result)) return result;
    usable_ = true;
    // playing_ outlives a loss, so a buffer that was playing goes on from its cursor without
    // another Play.
    if (playing_) stream_->Start();
    return S_OK;
  }

  HRESULT GetCurrentPosition(DWORD* play, DWORD* write) override {
    std::lock_guard hold(mutex_);
    // Asking for the position reopens a lost device too, but leaves usable_ false, so Lock and
    // Play go on failing until Restore.
    const HRESULT result = Reopen();
    if (FAILED(result)) return result;
    // Ten milliseconds of sound: at 8000 Hz and 4 bytes a frame that is 80 frames, or 320 bytes.
    // From cursor 900 in a memory of 1000 the write position wraps to 220.
    const size_t ahead = size_t{1} * format_.sample_rate / 100 * format_.frame_bytes();
    if (play) *play = static_cast<DWORD>(cursor_);
    if (write) *write = static_cast<DWORD>((cursor_ + ahead) % memory_.size());
    return S_OK;
  }

  HRESULT SetCurrentPosition(DWORD position) override {
    if (position >= memory_.size()) return E_INVALIDARG;
    std::lock_guard hold(mutex_);
    // Read stores its own end position in cursor_, which could overwrite the new one if the stream
    // went on.
    if (stream_) stream_->Pause();
    cursor_ = position;
    if (stream_ && playing_) stream_->Start();
    return S_OK;
  }

  HRESULT Lock(DWORD offset, DWORD bytes, void** first, DWORD* first_bytes, void** second,
               DWORD* second_bytes, DWORD flags) override {
    if (!first || !first_bytes) return E_POINTER;
    std::lock_guard hold(mutex_);
    if (IsLost()) return DSERR_BUFFERLOST;
    if (offset >= memory_.size() || bytes == 0 || bytes > memory_.size()) return E_INVALIDARG;
    *first = memory_.data() + offset;
    *first_bytes = std::min(bytes, static_cast<DWORD>(memory_.size()) - offset);
    // Locking 1000 bytes at offset 600 of 1000 gives 400 bytes in the first part and 600 from the
    // start of the memory.
    if (second) *second = *first_bytes < bytes ? memory_.data() : nullptr;
    if (second_bytes) *second_bytes = second ? bytes - *first_bytes : 0;
    return S_OK;
  }

  HRESULT Unlock(void*, DWORD, void*, DWORD) override {
    // Pairs with the load in Read: bytes written before this are visible to a Read that sees the
    // new count.
    ++writes_;
    return S_OK;
  }

  HRESULT Play(DWORD, DWORD, DWORD) override {
    std::lock_guard hold(mutex_);
    if (IsLost()) return DSERR_BUFFERLOST;
    playing_ = true;
    // usable_ is set only once a stream is open and cleared before that stream is closed, so
    // stream_ isn't null here.
    stream_->Start();
    return S_OK;
  }

  HRESULT Stop() override {
    std::lock_guard hold(mutex_);
    playing_ = false;
    if (stream_) stream_->Pause();
    return S_OK;
  }

  HRESULT SetVolume(LONG volume) override { return Set(&levels_.volume, volume, 0); }
  HRESULT GetVolume(LONG* out) override { return Get(levels_.volume, out); }
  HRESULT SetPan(LONG pan) override { return Set(&levels_.balance, pan, 10000); }
  HRESULT GetPan(LONG* out) override { return Get(levels_.balance, out); }

 private:
  static HRESULT Set(std::atomic<LONG>* level, LONG value, LONG highest) {
    if (value < -10000 || value > highest) return E_INVALIDARG;
    *level = value;
    return S_OK;
  }
  static HRESULT Get(LONG level, LONG* out) {
    if (!out) return E_POINTER;
    *out = level;
    return S_OK;
  }

  bool IsLost() const { return device_gone_ || !usable_; }

  // What was lost stays unusable until Restore: its owner has to know.
  HRESULT Reopen() {
    if (stream_ && !device_gone_) return S_OK;
    usable_ = false;
    // The old stream goes before the flag is cleared, or a late report from it would mark the new
    // one as lost.
    stream_ = nullptr;
    device_gone_ = false;
    HRESULT result;
    stream_ = sound::PcmStream::Open(device_.get(), format_, this, &levels_, &result);
    return stream_ ? S_OK : DSERR_BUFFERLOST;
  }

  int Read(void* buffer, int frames) override {
    size_t left = size_t{1} * frames * format_.frame_bytes();
    auto* to = static_cast<BYTE*>(buffer);
    writes_.load();  // what was written until now is seen from here on
    size_t from = cursor_;
    while (left > 0) {
      // Copies up to the end of the memory, then from its start: 800 bytes from 600 of 1000 are
      // copied as 400 and 400, and the cursor ends at 400.
      const size_t chunk = std::min(left, memory_.size() - from);
      std::memcpy(to, memory_.data() + from, chunk);
      to += chunk;
      left -= chunk;
      from = (from + chunk) % memory_.size();
    }
    cursor_ = from;
    return frames;
  }

  void OnDeviceLost(HRESULT) override { device_gone_ = true; }

  const std::shared_ptr<sound::PcmDevice> device_;
  const PcmFormat format_;
  sound::PcmLevels levels_;
  std::vector<BYTE> memory_;
  std::atomic<size_t> cursor_{0};
  std::atomic<unsigned> writes_{0};
  std::atomic<bool> device_gone_{false};

  std::mutex mutex_;  // for the rest; the device's thread doesn't take it
  bool usable_ = false;
  bool playing_ = false;
  std::unique_ptr<sound::PcmStream> stream_;
};

class DirectSound : public zenmo::Implements<IDirectSound8> {
 public:
  HRESULT SetCooperativeLevel(HWND, DWORD) override { return S_OK; }

  HRESULT CreateSoundBuffer(const DSBUFFERDESC* description, IDirectSoundBuffer** out,
                            IUnknown* outer) override {
    if (!description || !out) return E_POINTER;
    *out = nullptr;
    if (outer) return CLASS_E_NOAGGREGATION;
    const WAVEFORMATEX* wave = description->lpwfxFormat;
    const std::optional<PcmFormat> format = PcmFormat::From(wave);
    if (!format) return DSERR_BADFORMAT;
    // At least one whole frame, so memory_ isn't empty, which the remainders in Read and
    // GetCurrentPosition rely on.
    if (description->dwBufferBytes < static_cast<DWORD>(format->frame_bytes())) return E_INVALIDARG;
    const bool extensible = wave->wFormatTag == WAVE_FORMAT_EXTENSIBLE;
    const PcmFormat asked = sound::PcmStream::DeviceFormat(*format);
    if (!device_->Accepts(asked, extensible, false)) return DSERR_BADFORMAT;
    // Asked second, so a format the device refuses altogether is reported as DSERR_BADFORMAT even
    // when hardware is wanted.
    if ((description->dwFlags & DSBCAPS_LOCHARDWARE) &&
        !device_->Accepts(asked, extensible, true)) {
      return DSERR_INVALIDCALL;
    }
    auto buffer = zenmo::Make<SoundBuffer>(device_, *format, description->dwBufferBytes);
    if (FAILED(buffer->Restore())) return DSERR_NODRIVER;
    *out = buffer.Detach();
    return S_OK;
  }

 private:
  // Taken once, when this object is made; its buffers share it.
  const std::shared_ptr<sound::PcmDevice> device_ = sound::DefaultPcmDevice();
};

}  // namespace

HRESULT DirectSoundCreate8(const GUID* device, IDirectSound8** out, IUnknown* outer) {
  if (!out) return E_POINTER;
  *out = nullptr;
  if (outer) return CLASS_E_NOAGGREGATION;
  if (device && *device != GUID_NULL) return DSERR_NODRIVER;
  *out = zenmo::Make<DirectSound>().Detach();
  return S_OK;
}
