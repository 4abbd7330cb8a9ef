// An address as a byte stream: downloads it into cache files, and serves reads from them
// while the download runs.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>

#include "common/unknown.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/include/source_stream.h"
#include "playcore/sources/network/cache_files.h"
#include "playcore/sources/protocols/protocol_stream.h"
#include "playcore/sources/revocable_stream.h"

namespace playcore {

// Its thread "RealTimeStreamCache" opens the address and downloads, a chunk in each cycle,
// and stays less than two cache files ahead of the reader. Only Read waits for it. An address
// that doesn't open is a stream without bytes.
class RealTimeStreamCache
    : public zenmo::Implements<ISourceStream, ISourceStreamBuffering, IRevocableStream> {
 public:
  // Returns at once. It begins only if `*result` is no failure, and makes that E_FAIL when
  // the system gives no file or thread.
  RealTimeStreamCache(std::wstring url, IUnknown* outer, HRESULT* result);
  // Waits for no server.
  ~RealTimeStreamCache() override;

  // ISourceStream
  HRESULT Abort() override;
  HRESULT ClearAbort() override;
  // INT64_MAX before the first byte, and when the server has told none or too little.
  HRESULT GetSize(int64_t* size) override;
  HRESULT GetPosition(int64_t* position) override;
  HRESULT IsEOF(bool* eof) override;
  // Waits for all bytes. E_FAIL with fewer at the end of the download, and after Abort.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;
  // Also to a place that hasn't arrived. E_FAIL for one that never will, for a cache file
  // that is gone, and beyond the next one.
  HRESULT Seek(int64_t position) override;

  // ISourceStreamBuffering
  HRESULT GetBufferedAhead(int64_t position, int64_t* bytes) override;
  HRESULT SetListener(IAsyncCallback*) override { return E_NOTIMPL; }
  HRESULT GetBufferedTotal(int64_t* bytes) override;
  HRESULT ReadBuffered(void* buffer, uint32_t length, uint32_t* read) override {
    return Read(buffer, length, read);
  }
  HRESULT Reserved7() override { return E_NOTIMPL; }
  HRESULT Reserved8() override { return E_NOTIMPL; }
  // While it is off no file goes and none is begun, so a scan can come back.
  HRESULT SetFlag(BOOL on) override;

  // IRevocableStream. The download ends too.
  void CutOff() override;
  bool HasLastReadFailed() override;

 private:
  enum class Download { kRunning, kWhole, kBroken };

  // On the download's thread.
  void Open(const std::wstring& url);
  void DoCache();
  // Runs a step, which answers how the download stands. False when it is over.
  template <class Step>
  bool Guarded(Step step);
  Download WriteChunk();
  void EndDownload(Download how);

  // Under the lock.
  int64_t KnownSize() const;
  bool WaitForData(std::unique_lock<std::mutex>* hold);
  void MoveTo(int64_t position);

  StopSignal stop_;
  std::unique_ptr<ProtocolStream> client_;  // the download's thread alone uses it

  std::mutex mutex_;  // for what follows; never held while the client waits
  std::condition_variable changed_;
  CacheFiles files_;
  int64_t told_size_ = 0;
  int64_t position_ = 0;
  bool aborted_ = false;
  bool scanning_ = false;
  Download download_ = Download::kRunning;
  bool refused_ = false;  // the last read or seek asked for data that can't be had

  SETranslatedThread thread_{"RealTimeStreamCache"};
};

}  // namespace playcore
