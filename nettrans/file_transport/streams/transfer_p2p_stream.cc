#include "nettrans/file_transport/streams/transfer_p2p_stream.h"

namespace zenmo {

HRESULT TransferP2PStream::GetSize(int64_t* size) {
  if (!size) return E_POINTER;
  *size = 0;
  return E_FAIL;
}

HRESULT TransferP2PStream::GetPosition(int64_t* position) {
  if (!position) return E_POINTER;
  *position = 0;
  return S_OK;
}

HRESULT TransferP2PStream::IsEOF(bool* eof) {
  if (!eof) return E_POINTER;
  *eof = true;
  return S_OK;
}

HRESULT TransferP2PStream::Read(void*, uint32_t, uint32_t* read) {
  if (read) *read = 0;
  return E_FAIL;
}

}  // namespace zenmo
