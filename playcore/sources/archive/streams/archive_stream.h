// An entry of an archive as a byte stream.
#pragma once

#include <memory>

#include "playcore/sources/archive/extractors/fex.h"
#include "playcore/sources/stream_cache.h"

namespace playcore {

// Abort also ends a seek that unpacks its way, and a wait for unpacked bytes.
class ArchiveStream : public CachedStream<ISourceStream> {
 public:
  // Over the extractor's current entry, of which nothing has been read; null without one. Nobody
  // else uses the extractor while the stream lives.
  static scoped_refptr<ArchiveStream> Open(std::shared_ptr<fex_t> extractor);
  ~ArchiveStream() override { extractor_->SetAborted(false); }

  HRESULT Abort() override;
  HRESULT ClearAbort() override;
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;

 private:
  explicit ArchiveStream(std::shared_ptr<fex_t> extractor) : extractor_(std::move(extractor)) {}

  int64_t RawRead(void* buffer, int64_t size) override;
  int64_t RawSeek(int64_t position) override;
  int64_t RawSize() override { return extractor_->size(); }

  const std::shared_ptr<fex_t> extractor_;
};

}  // namespace playcore
