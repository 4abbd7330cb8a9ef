/*
 * Translates the results of a byte stream into what a container asks for: complete, at the end or
 * failed for a read, and -1 for an unknown position or size.
 */
#include "playcore/formats/splitter/stream_reader.h"

#include <algorithm>
#include <limits>

#include "playcore/common/read_fully.h"

namespace playcore {

ReadResult ReadExact(ISourceStream* stream, void* buffer, uint32_t size, uint32_t* read) {
  uint32_t ignored;
  const HRESULT result = ReadFully(stream, buffer, size, read ? read : &ignored);
  if (FAILED(result)) return ReadResult::kFailed;
  // A success other than S_OK counts as the end, so only a failing HRESULT gives kFailed.
  return result == S_OK ? ReadResult::kComplete : ReadResult::kEnd;
}

int64_t PositionOf(ISourceStream* stream) {
  int64_t position = 0;
  return SUCCEEDED(stream->GetPosition(&position)) ? position : -1;
}

int64_t SizeOf(ISourceStream* stream) {
  int64_t size = 0;
  return SUCCEEDED(stream->GetSize(&size)) ? size : -1;
}

int64_t Scale(int64_t value, int64_t factor, int64_t divisor) {
  using Wide = __int128;
  // The division drops the fraction toward zero: 7 * 1 / 2 gives 3, and -7 * 1 / 2 gives -3.
  Wide scaled = static_cast<Wide>(value) * factor / divisor;
  return static_cast<int64_t>(std::clamp<Wide>(scaled, std::numeric_limits<int64_t>::min(),
                                               std::numeric_limits<int64_t>::max()));
}

}  // namespace playcore
