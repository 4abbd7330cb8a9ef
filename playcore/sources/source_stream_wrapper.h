// A host's stream as a part of a MediaSource, until the source is cut off.
//
// The host may open the same stream again while an older graph is still on its
// way out: that one must neither read from it nor abort it any more.
#pragma once

#include <atomic>
#include <mutex>

#include "common/unknown.h"
#include "playcore/include/source_stream.h"
#include "playcore/sources/revocable_stream.h"

namespace playcore {

class SourceStreamWrapper : public zenmo::Implements<ISourceStream, IRevocableStream> {
 public:
  SourceStreamWrapper(ISourceStream* stream, IUnknown* outer)
      : ImplementsOn(outer), stream_(stream) {}

  // Aborts the host's stream, and never touches it again but for the read that
  // is under way.
  void CutOff() override;
  void WaitForLastRead() override { std::lock_guard wait(reading_); }
  bool HasLastReadFailed() override { return last_read_failed_; }

  // Also answers for ISuperCDStream, when the host's stream does.
  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  // The host's answers; E_ABORT when cut off.
  HRESULT Abort() override;
  HRESULT ClearAbort() override;
  HRESULT GetSize(int64_t* size) override;
  HRESULT GetPosition(int64_t* position) override;
  HRESULT IsEOF(bool* eof) override;
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;
  HRESULT Seek(int64_t position) override;

 private:
  const scoped_refptr<ISourceStream> stream_;
  std::mutex aborting_;  // while the abort state changes
  std::mutex reading_;   // while the position moves
  std::atomic<bool> cut_off_{false};
  std::atomic<bool> aborted_{false};
  std::atomic<bool> last_read_failed_{false};
};

}  // namespace playcore
