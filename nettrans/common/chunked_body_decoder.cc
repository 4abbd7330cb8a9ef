#include "nettrans/common/chunked_body_decoder.h"

#include <algorithm>
#include <charconv>

namespace zenmo_network::detail {
namespace {

// Of a size line, and of all trailers together.
constexpr size_t kMostBytesWithoutData = 64 << 10;

}  // namespace

ChunkedBodyDecoder::Result ChunkedBodyDecoder::Decode(std::span<const uint8_t>* input,
                                                      std::span<const uint8_t>* piece) {
  *piece = {};
  while (!input->empty() && state_ != kData) {
    line_ += static_cast<char>(input->front());
    *input = input->subspan(1);
    if (++bytes_since_data_ > kMostBytesWithoutData) return kMalformed;
    if (state_ == kEndOfData && !std::string_view("\r\n").starts_with(line_)) return kMalformed;
    if (!line_.ends_with("\r\n")) continue;
    const Result result = OnLine();
    line_.clear();
    if (result != kNeedMore) return result;
  }
  if (state_ != kData) return kNeedMore;

  *piece = input->first(std::min<uint64_t>(input->size(), left_in_chunk_));
  *input = input->subspan(piece->size());
  left_in_chunk_ -= piece->size();
  bytes_since_data_ = 0;
  if (left_in_chunk_ == 0) state_ = kEndOfData;
  return kNeedMore;
}

ChunkedBodyDecoder::Result ChunkedBodyDecoder::OnLine() {
  if (state_ == kTrailers) return line_ == "\r\n" ? kFinished : kNeedMore;
  if (state_ == kEndOfData) {
    state_ = kSizeLine;
    return kNeedMore;
  }
  const auto [behind, error] =
      std::from_chars(line_.data(), line_.data() + line_.size(), left_in_chunk_, 16);
  if (error != std::errc() || std::string_view("\r; \t").find(*behind) == std::string_view::npos) {
    return kMalformed;
  }
  state_ = left_in_chunk_ == 0 ? kTrailers : kData;
  return kNeedMore;
}

}  // namespace zenmo_network::detail
