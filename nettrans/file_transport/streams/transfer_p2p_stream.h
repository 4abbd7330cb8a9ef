// The player's stream over a download from peers. No download runs behind it, so it has no
// bytes and never waits for any. Any thread may call.
#pragma once

#include "common/unknown.h"
#include "nettrans/include/file_streams.h"

namespace zenmo {

class TransferP2PStream : public Implements<IP2PDataStream> {
 public:
  // The observer may be null.
  TransferP2PStream(P2POpenRequest request, IUnknown* observer)
      : request_(request), observer_(observer) {}

  HRESULT Abort() override { return S_OK; }
  HRESULT ClearAbort() override { return S_OK; }
  HRESULT GetSize(int64_t* size) override;
  HRESULT GetPosition(int64_t* position) override;
  HRESULT IsEOF(bool* eof) override;
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;
  HRESULT Seek(int64_t) override { return E_FAIL; }

 private:
  const P2POpenRequest request_;
  const scoped_refptr<IUnknown> observer_;
};

}  // namespace zenmo
