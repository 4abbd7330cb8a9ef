// Reads of a byte stream that may hand out its bytes in pieces.
#pragma once

#include <algorithm>

#include "playcore/include/source_stream.h"

namespace playcore {

// Reads on until all bytes have come, or a read fails or gives nothing. S_OK with all of them,
// S_FALSE with fewer at the stream's end, else its failure. `*read` tells what came in any case.
inline HRESULT ReadFully(ISourceStream* stream, void* buffer, uint32_t size, uint32_t* read) {
  HRESULT result = S_OK;
  *read = 0;
  for (uint32_t count = 1; *read < size && count > 0 && SUCCEEDED(result); *read += count) {
    count = 0;
    result = stream->Read(static_cast<uint8_t*>(buffer) + *read, size - *read, &count);
    count = std::min(count, size - *read);
  }
  if (*read == size) return S_OK;
  // Some call it a failure to meet the end.
  bool at_end = false;
  const bool has_failed = FAILED(result) && (FAILED(stream->IsEOF(&at_end)) || !at_end);
  return has_failed ? result : S_FALSE;
}

}  // namespace playcore
