#include "playcore/sources/network/real_time_stream_cache.h"

#include <algorithm>

#include "playcore/common/structured_exception.h"
#include "playcore/sources/network/open_stream.h"
#include "playcore/sources/protocols/stream_limits.h"

namespace playcore {
namespace {

constexpr int kChunkSize = 8192;
constexpr int64_t kUnknownSize = INT64_MAX;

}  // namespace

RealTimeStreamCache::RealTimeStreamCache(std::wstring url, IUnknown* outer, HRESULT* result)
    : ImplementsOn(outer), files_(g_stream_limits.cache_file_size) {
  if (SUCCEEDED(*result) && !(stop_.is_valid() && files_.AddFile() && thread_.Start())) {
    *result = E_FAIL;
  }
  if (FAILED(*result)) {
    download_ = Download::kBroken;
    return;
  }
  thread_.message_loop()->PostTask("RealTimeStreamCache::RealTimeStreamCache",
                                   [this, url = std::move(url)] { Open(url); });
}

RealTimeStreamCache::~RealTimeStreamCache() {
  stop_.Raise();
  thread_.Stop();
}

// ---- The download

template <class Step>
bool RealTimeStreamCache::Guarded(Step step) {
  Download download = Download::kBroken;
  try {
    if (!stop_.is_raised()) download = step();
  } catch (const StructuredException& fault) {
    ReportException(fault);
  } catch (const std::bad_alloc&) {
    // The download is over.
  }
  if (download == Download::kRunning) return true;
  EndDownload(download);
  return false;
}

void RealTimeStreamCache::Open(const std::wstring& url) {
  const auto open = [&] {
    client_ = OpenStream(url, &stop_);
    return client_ ? Download::kRunning : Download::kWhole;  // a stream without bytes
  };
  if (Guarded(open)) DoCache();
}

void RealTimeStreamCache::DoCache() {
  if (!Guarded([this] { return WriteChunk(); })) return;
  base::MessageLoop::current()->PostDelayedTask(
      "RealTimeStreamCache::doCache", [this] { DoCache(); }, g_stream_limits.cycle_pause);
}

RealTimeStreamCache::Download RealTimeStreamCache::WriteChunk() {
  std::unique_lock hold(mutex_);
  if (files_.room() == 0) {
    if (scanning_ || !files_.IsWithinOneFile(position_)) return Download::kRunning;
    if (!files_.AddFile()) return Download::kBroken;
    MoveTo(position_);
  }
  const int wanted = static_cast<int>(std::min<int64_t>(files_.room(), kChunkSize));
  const int64_t received = files_.end();
  hold.unlock();

  // The told size ends nothing: only the client knows whether more comes.
  char chunk[kChunkSize];
  const int count = client_->Read(chunk, wanted);
  if (count == 0 && !client_->is_finished()) {
    return Download::kRunning;
  }
  if (count <= 0) {
    const bool fails_in_mid_stream = count < 0 && client_->size() == 0;
    return fails_in_mid_stream || client_->IsIncomplete(received) ? Download::kBroken
                                                                  : Download::kWhole;
  }

  hold.lock();
  told_size_ = client_->size();
  const bool written = files_.Append(chunk, count);
  changed_.notify_all();
  return written ? Download::kRunning : Download::kBroken;
}

void RealTimeStreamCache::EndDownload(Download how) {
  client_ = nullptr;
  std::lock_guard hold(mutex_);
  download_ = how;
  changed_.notify_all();
}

// ---- Reading

HRESULT RealTimeStreamCache::Read(void* buffer, uint32_t length, uint32_t* read) {
  const int64_t wanted = std::max(static_cast<int32_t>(length), 0);
  int64_t done = 0;
  std::unique_lock hold(mutex_);
  while (done < wanted && WaitForData(&hold)) {
    const int64_t count =
        files_.ReadAt(position_, static_cast<char*>(buffer) + done, wanted - done);
    refused_ = count < 0;
    if (refused_) break;
    done += count;
    MoveTo(position_ + count);
  }
  if (read) *read = static_cast<uint32_t>(done);
  return done == wanted ? S_OK : E_FAIL;
}

bool RealTimeStreamCache::WaitForData(std::unique_lock<std::mutex>* hold) {
  while (!aborted_) {
    if (position_ < files_.end()) return true;
    if (download_ != Download::kRunning) {
      if (!scanning_) refused_ = download_ == Download::kBroken;
      return false;
    }
    // A scan would wait for a file that isn't begun until the scan is over.
    if (scanning_ && files_.room() == 0) return false;
    changed_.wait(*hold);
  }
  return false;
}

HRESULT RealTimeStreamCache::Seek(int64_t position) {
  std::lock_guard hold(mutex_);
  if (position < 0 || position > KnownSize()) return E_FAIL;
  const int64_t reach = download_ == Download::kRunning ? files_.reach() : files_.end();
  if (position >= files_.begin() && position <= reach) {
    MoveTo(position);
    return S_OK;
  }
  const bool is_behind_all = download_ == Download::kWhole && position > files_.end();
  if (!scanning_) refused_ = !is_behind_all;
  return E_FAIL;
}

void RealTimeStreamCache::MoveTo(int64_t position) {
  position_ = position;
  if (!scanning_) files_.DropBefore(position);
}

HRESULT RealTimeStreamCache::SetFlag(BOOL on) {
  std::lock_guard hold(mutex_);
  scanning_ = !on;
  MoveTo(position_);
  return S_OK;
}

// ---- Aborts

HRESULT RealTimeStreamCache::Abort() {
  std::lock_guard hold(mutex_);
  aborted_ = true;
  changed_.notify_all();
  return S_OK;
}

HRESULT RealTimeStreamCache::ClearAbort() {
  std::lock_guard hold(mutex_);
  if (stop_.is_raised()) return E_ABORT;
  aborted_ = false;
  return S_OK;
}

void RealTimeStreamCache::CutOff() {
  stop_.Raise();
  Abort();
}

// ---- Questions

int64_t RealTimeStreamCache::KnownSize() const {
  return told_size_ > 0 && told_size_ >= files_.end() ? told_size_ : kUnknownSize;
}

HRESULT RealTimeStreamCache::GetSize(int64_t* size) {
  if (!size) return E_POINTER;
  std::lock_guard hold(mutex_);
  *size = KnownSize();
  return S_OK;
}

HRESULT RealTimeStreamCache::GetPosition(int64_t* position) {
  if (!position) return E_POINTER;
  std::lock_guard hold(mutex_);
  *position = position_;
  return S_OK;
}

HRESULT RealTimeStreamCache::IsEOF(bool* eof) {
  if (!eof) return E_POINTER;
  std::lock_guard hold(mutex_);
  *eof = download_ != Download::kRunning && position_ >= files_.end();
  return S_OK;
}

HRESULT RealTimeStreamCache::GetBufferedAhead(int64_t position, int64_t* bytes) {
  if (!bytes) return E_POINTER;
  std::lock_guard hold(mutex_);
  *bytes = files_.end() - position;
  return S_OK;
}

HRESULT RealTimeStreamCache::GetBufferedTotal(int64_t* bytes) {
  if (!bytes) return E_POINTER;
  std::lock_guard hold(mutex_);
  *bytes = files_.end() - position_;
  return S_OK;
}

bool RealTimeStreamCache::HasLastReadFailed() {
  std::lock_guard hold(mutex_);
  return refused_;
}

}  // namespace playcore
