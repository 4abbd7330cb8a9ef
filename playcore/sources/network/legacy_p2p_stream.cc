/*
 * Turns a host's download, whose reads return at once, into a stream whose reads wait for their
 * bytes. Both kinds of read go through WaitingRead, which holds reading_ while it polls the host;
 * Seek takes the same lock, so it waits until a running read is done or aborted. CutOff and
 * ClearAbort share mutex_ and the pair of cut_off_ and aborted_, which end a read and keep later
 * ones from the host.
 */
#include "playcore/sources/network/legacy_p2p_stream.h"

#include <algorithm>

namespace playcore {
namespace {

constexpr base::TimeDelta kWaitStep = base::TimeDelta::FromMilliseconds(100);

}  // namespace

// ---- Reading

HRESULT LegacyP2PStream::Read(void* buffer, uint32_t length, uint32_t* read) {
  return WaitingRead(&ILegacyP2PStream::Read, buffer, length, read);
}

HRESULT LegacyP2PStream::ReadBuffered(void* buffer, uint32_t length, uint32_t* read) {
  return WaitingRead(&ILegacyP2PStream::ReadBuffered, buffer, length, read);
}

HRESULT LegacyP2PStream::WaitingRead(HostRead host_read, void* buffer, uint32_t length,
                                     uint32_t* read) {
  std::lock_guard hold(reading_);
  HRESULT result = S_FALSE;
  uint32_t done = 0;
  while (!aborted_.IsSignaled()) {
    if (!first_size_) first_size_ = host_->GetSize();
    // The host counts in int32_t, so a longer request is split over several rounds.
    const auto wanted = static_cast<int32_t>(std::min<uint32_t>(length - done, INT32_MAX));
    const int32_t count = (host_.get()->*host_read)(static_cast<uint8_t*>(buffer) + done, wanted);
    if (count > 0) done += std::min(count, wanted);
    if (count < 0 || done == length) {
      result = count < 0 ? E_FAIL : S_OK;
      break;
    }
    if (IsAtEnd(done)) break;
    TellListenerOnce();
    // An abort ends the pause early, and the result stays S_FALSE with the bytes got so far.
    if (aborted_.TimedWait(kWaitStep)) break;
  }
  last_read_failed_ = FAILED(result);
  consumed_ += done;
  if (read) *read = done;
  return result;
}

// The host's answer waits for the whole download, also where it has fetched the song's end first.
// But a size may grow with the download, and the end of what has arrived may lag behind: both count
// only for a song of one size that was read from behind a gap on.
bool LegacyP2PStream::IsAtEnd(int64_t done) {
  const int64_t position = host_->GetPosition();
  const int64_t size = host_->GetSize();
  // With 3 bytes and the tail from 8 of 10 arrived, a read after a seek to 8 gets 2: 10 - 2 - 0 =
  // 8, which lies beyond 3, so the middle is missing.
  const int64_t begin = position - done - consumed_;  // of all reads since the last seek
  const bool lacks_middle = begin > std::max<int64_t>(host_->GetDownloadedEnd(), 0);
  return (lacks_middle && position >= size && size == first_size_) || host_->IsEOF();
}

HRESULT LegacyP2PStream::Seek(int64_t target) {
  std::lock_guard hold(reading_);
  if (cut_off_) return E_ABORT;
  const int64_t current = host_->GetPosition();
  if (target < 0 || target > host_->GetSize()) return E_FAIL;
  if (target == current) return S_OK;
  const int64_t end = host_->GetDownloadedEnd();
  // With request_on_seek_ set and 3 bytes arrived, going from 0 to 10 or back from 10 to 1 asks
  // the host for another part; from 0 to 3 doesn't.
  if (request_on_seek_ && std::max(target, current) > end) host_->RequestPosition(target);
  host_->Seek(target);
  consumed_ = 0;
  return S_OK;
}

HRESULT LegacyP2PStream::SetFlag(BOOL request_on_seek) {
  request_on_seek_ = request_on_seek;
  return S_OK;
}

// ---- The listener, which is called and released without the lock

HRESULT LegacyP2PStream::SetListener(IAsyncCallback* listener) {
  if (!listener) return E_POINTER;
  // Declared before the guard, so the old listener is released after the unlock.
  scoped_refptr<IAsyncCallback> other = listener;
  std::lock_guard hold(mutex_);
  std::swap(listener_, other);
  return S_OK;
}

void LegacyP2PStream::TellListenerOnce() {
  scoped_refptr<IAsyncCallback> listener;
  {
    std::lock_guard hold(mutex_);
    std::swap(listener_, listener);
  }
  if (listener) listener->Invoke(0);
}

// ---- Aborts

HRESULT LegacyP2PStream::Abort() {
  aborted_.Signal();
  return S_OK;
}

HRESULT LegacyP2PStream::ClearAbort() {
  // Check and reset are one step under the lock; otherwise a CutOff in between would have its
  // signal wiped.
  std::lock_guard hold(mutex_);
  if (cut_off_) return E_ABORT;
  aborted_.Reset();
  return S_OK;
}

void LegacyP2PStream::CutOff() {
  // Doesn't take reading_, which the read it has to end is holding.
  std::lock_guard hold(mutex_);
  cut_off_ = true;
  aborted_.Signal();
}

// ---- Questions

template <class T, class Question>
HRESULT LegacyP2PStream::Ask(T* answer, Question question) {
  if (!answer) return E_POINTER;
  if (cut_off_) return E_ABORT;
  *answer = question();
  return S_OK;
}

HRESULT LegacyP2PStream::GetSize(int64_t* size) {
  return Ask(size, [this] { return host_->GetSize(); });
}

HRESULT LegacyP2PStream::GetPosition(int64_t* position) {
  return Ask(position, [this] { return host_->GetPosition(); });
}

HRESULT LegacyP2PStream::IsEOF(bool* eof) {
  return Ask(eof, [this] { return host_->IsEOF(); });
}

HRESULT LegacyP2PStream::GetBufferedAhead(int64_t position, int64_t* bytes) {
  return Ask(bytes, [&] {
    const int64_t end = host_->GetDownloadedEnd();
    // Behind a gap the end of the first stretch says nothing, so the host is asked.
    return end >= position ? end - position : host_->GetBufferedFrom(position);
  });
}

HRESULT LegacyP2PStream::GetBufferedTotal(int64_t* bytes) {
  return Ask(bytes, [this] { return host_->GetDownloadedTotal() - consumed_; });
}

}  // namespace playcore
