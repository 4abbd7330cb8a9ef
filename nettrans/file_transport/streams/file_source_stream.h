// A local song file as the player's byte stream, without a cache. One thread at a time reads
// and seeks; Abort and ClearAbort come from any.
#pragma once

#include <atomic>

#include "common/unknown.h"
#include "nettrans/file_transport/streams/encrypted_file.h"
#include "playcore/include/source_stream.h"

namespace zenmo_p2p {

class FileSourceStream : public zenmo::Implements<ISourceStream> {
 public:
  // `*result`, when given, becomes E_FAIL for a path that is no regular file or can't be read.
  // Such a stream has no bytes.
  FileSourceStream(const wchar_t* path, void* key, HRESULT* result);

  bool IsEncrypted() const { return file_->IsEncrypted(); }

  HRESULT Abort() override;
  HRESULT ClearAbort() override;
  HRESULT GetSize(int64_t* size) override;
  HRESULT GetPosition(int64_t* position) override;
  HRESULT IsEOF(bool* eof) override;
  // E_FAIL unless all bytes come, but what comes is delivered and counted. An aborted stream
  // answers S_FALSE and a count of 0.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;
  // Also beyond the end, where the file may yet grow to.
  HRESULT Seek(int64_t position) override;

 private:
  const std::shared_ptr<EncryptedFile> file_;
  int64_t position_ = 0;
  std::atomic<bool> aborted_{false};
};

}  // namespace zenmo_p2p
