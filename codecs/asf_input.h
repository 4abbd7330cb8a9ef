// ASF files in a row, as a server's playlist brings them. libavformat sees one at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "codecs/arriving_input.h"

namespace codecs {

// One entry as a stream of its own, which ends where a further ASF header begins. It has the
// operations that ffmpeg::ReadFrom calls. One thread uses it at a time.
class AsfInput {
 public:
  // Null when no ASF header begins at that place. It reads through `arriving` unless that is
  // null; both outlive it.
  static std::unique_ptr<AsfInput> At(int64_t begin, ISourceStream* stream,
                                      ArrivingInput* arriving);

  HRESULT Read(void* buffer, uint32_t length, uint32_t* read);
  HRESULT Seek(int64_t position);
  HRESULT GetSize(int64_t* size);
  HRESULT IsEOF(bool* eof);

  // Reads on to the next entry, and tells where in the stream it begins. Nothing when none comes.
  std::optional<int64_t> FindNextEntry();

 private:
  AsfInput(int64_t begin, ISourceStream* stream, ArrivingInput* arriving)
      : stream_(stream), arriving_(arriving), begin_(begin), position_(begin) {}

  HRESULT ReadAt(int64_t position, void* buffer, uint32_t length, uint32_t* read);
  // Fewer bytes only at the end.
  std::string Peek(int64_t position, uint32_t length);
  // In the bytes that were read at position_.
  void LookForNextEntry(std::string_view bytes);

  ISourceStream* const stream_;
  ArrivingInput* const arriving_;
  // Places in the stream.
  const int64_t begin_;
  int64_t position_;
  int64_t header_end_ = 0;
  std::optional<int64_t> end_;  // once the next entry has been seen
};

}  // namespace codecs
