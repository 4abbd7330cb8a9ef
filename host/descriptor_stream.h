// An open file as the byte stream that a player reads from.
#pragma once

#include <atomic>

#include "common/unknown.h"
#include "platform/base/files.h"
#include "playcore/include/source_stream.h"

// Files never keep a reader waiting, so Abort only refuses the reads that
// follow.
class DescriptorStream : public zenmo::Implements<ISourceStream> {
 public:
  explicit DescriptorStream(base::ScopedFD file) : file_(std::move(file)) {}

  HRESULT Abort() override {
    aborted_ = true;
    return S_OK;
  }
  HRESULT ClearAbort() override {
    aborted_ = false;
    return S_OK;
  }
  HRESULT GetSize(int64_t* size) override;
  HRESULT GetPosition(int64_t* position) override;
  HRESULT IsEOF(bool* eof) override;
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;
  HRESULT Seek(int64_t position) override;

 private:
  const base::ScopedFD file_;
  int64_t position_ = 0;
  std::atomic<bool> aborted_{false};
};
