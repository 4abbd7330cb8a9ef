// A host's unfinished download as a byte stream: its reads never wait, ours do.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "common/unknown.h"
#include "platform/base/waitable_event.h"
#include "playcore/include/legacy_p2p_stream.h"
#include "playcore/include/source_stream.h"
#include "playcore/sources/revocable_stream.h"

namespace playcore {

// Once it is cut off, all that would ask the host answers E_ABORT: the host may then give its
// download to another open.
class LegacyP2PStream
    : public zenmo::Implements<ISourceStream, ISourceStreamBuffering, IRevocableStream> {
 public:
  // Asks the host nothing: it may hold a lock of its own while it opens its download.
  LegacyP2PStream(ILegacyP2PStream* host, IUnknown* outer) : ImplementsOn(outer), host_(host) {}

  // ISourceStream
  HRESULT Abort() override;
  HRESULT ClearAbort() override;
  HRESULT GetSize(int64_t* size) override;
  HRESULT GetPosition(int64_t* position) override;
  HRESULT IsEOF(bool* eof) override;
  // Waits for all bytes. With fewer it is S_FALSE at the end of the song and after Abort,
  // E_FAIL when the host fails.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;
  // E_FAIL beyond the song's size.
  HRESULT Seek(int64_t target) override;

  // ISourceStreamBuffering
  HRESULT GetBufferedAhead(int64_t position, int64_t* bytes) override;
  HRESULT SetListener(IAsyncCallback* listener) override;
  HRESULT GetBufferedTotal(int64_t* bytes) override;
  HRESULT ReadBuffered(void* buffer, uint32_t length, uint32_t* read) override;
  HRESULT Reserved7() override { return E_NOTIMPL; }
  HRESULT Reserved8() override { return E_NOTIMPL; }
  HRESULT SetFlag(BOOL request_on_seek) override;

  // IRevocableStream
  void CutOff() override;
  void WaitForLastRead() override { std::lock_guard wait(reading_); }
  bool HasLastReadFailed() override { return last_read_failed_; }

 private:
  using HostRead = int32_t (ILegacyP2PStream::*)(uint8_t* buffer, int32_t size);

  HRESULT WaitingRead(HostRead host_read, void* buffer, uint32_t length, uint32_t* read);
  // In a read that has got so many bytes.
  bool IsAtEnd(int64_t done);
  void TellListenerOnce();
  template <class T, class Question>
  HRESULT Ask(T* answer, Question question);

  const scoped_refptr<ILegacyP2PStream> host_;
  std::mutex reading_;                 // while the host's position moves
  std::optional<int64_t> first_size_;  // at the first read
  std::atomic<int64_t> consumed_{0};   // since the last seek
  std::atomic<bool> request_on_seek_{true};
  std::atomic<bool> last_read_failed_{false};

  std::mutex mutex_;  // while one of the three below changes
  base::WaitableEvent aborted_{true, false};
  std::atomic<bool> cut_off_{false};
  scoped_refptr<IAsyncCallback> listener_;
};

}  // namespace playcore
