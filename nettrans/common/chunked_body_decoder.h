// Undoes the chunked transfer coding of HTTP, however the bytes are split.
#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace zenmo_network::detail {

// One object for one body. It copies no data: pieces point into the input.
class ChunkedBodyDecoder {
 public:
  enum Result { kNeedMore = 0, kFinished = 1, kMalformed = 2 };

  // Takes bytes from the front of the input, up to the end of the next piece of the
  // body, which may be empty. What follows the body stays in the input. Chunk
  // extensions and trailers are skipped.
  Result Decode(std::span<const uint8_t>* input, std::span<const uint8_t>* piece);

 private:
  enum State { kSizeLine, kData, kEndOfData, kTrailers };

  Result OnLine();

  State state_ = kSizeLine;
  std::string line_;
  uint64_t left_in_chunk_ = 0;
  size_t bytes_since_data_ = 0;
};

}  // namespace zenmo_network::detail
