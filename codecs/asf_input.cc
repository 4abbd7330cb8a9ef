/*
 * Shows one ASF file out of a stream that may hold several in a row, with positions counted from
 * its beginning. Where it ends is learned only by reading: Read searches each buffer for the next
 * header and cuts off what follows. Until then GetSize and IsEOF go by the underlying stream.
 * Reads go through ReadAt, which uses the arriving input if there is one.
 */
#include "codecs/asf_input.h"

#include <algorithm>

#include "common/little_endian.h"

namespace codecs {
namespace {

using namespace std::string_view_literals;

constexpr auto kHeaderGuid = "\x30\x26\xB2\x75\x8E\x66\xCF\x11\xA6\xD9\x00\xAA\x00\x62\xCE\x6C"sv;
constexpr int64_t kGuidAndSize = 24;
// Keeps sums of positions from overflowing.
constexpr int64_t kLargestPosition = INT64_MAX / 4;

}  // namespace

std::unique_ptr<AsfInput> AsfInput::At(int64_t begin, ISourceStream* stream,
                                       ArrivingInput* arriving) {
  std::unique_ptr<AsfInput> input(new AsfInput(begin, stream, arriving));
  const std::string head = input->Peek(begin, kGuidAndSize);
  if (head.size() < kGuidAndSize || !head.starts_with(kHeaderGuid)) return nullptr;
  const auto size =
      zenmo::ReadLittleEndian<int64_t>(reinterpret_cast<const uint8_t*>(&head[kHeaderGuid.size()]));
  // A size that is negative or below the 24 bytes already read counts as 24, and a huge one is cut
  // so that the sum can't overflow.
  input->header_end_ = begin + std::clamp(size, kGuidAndSize, kLargestPosition);
  return input;
}

HRESULT AsfInput::ReadAt(int64_t position, void* buffer, uint32_t length, uint32_t* read) {
  *read = 0;
  const HRESULT result = arriving_ ? arriving_->Seek(position) : stream_->Seek(position);
  if (FAILED(result)) return result;
  return arriving_ ? arriving_->Read(buffer, length, read) : stream_->Read(buffer, length, read);
}

std::string AsfInput::Peek(int64_t position, uint32_t length) {
  std::string bytes(length, 0);
  uint32_t filled = 0;
  // A read may give less than was asked, so this goes on until a read gives nothing, as a failed
  // one does.
  for (uint32_t count = 1; count > 0 && filled < length; filled += count) {
    ReadAt(position + filled, &bytes[filled], length - filled, &count);
  }
  return bytes.substr(0, filled);
}

HRESULT AsfInput::Read(void* buffer, uint32_t length, uint32_t* read) {
  *read = 0;
  if (end_ && position_ >= *end_) return S_FALSE;
  const HRESULT result = ReadAt(position_, buffer, length, read);
  *read = std::min(*read, length);
  // Must come before position_ moves, since the places found are counted from it. It may move the
  // stream by peeking, but ReadAt seeks each time.
  LookForNextEntry({static_cast<const char*>(buffer), *read});
  // With 500 bytes read at 1,000 and an end found at 1,200, 200 are given.
  if (end_) *read = static_cast<uint32_t>(std::min<int64_t>(*read, *end_ - position_));
  position_ += *read;
  return result;
}

void AsfInput::LookForNextEntry(std::string_view bytes) {
  // This entry's own header is passed over: if it ends at 5,000 and the buffer begins at 4,096,
  // the search starts at 904.
  size_t at = std::max<int64_t>(header_end_ - position_, 0);
  for (; (at = bytes.find(kHeaderGuid[0], at)) != bytes.npos; ++at) {
    const int64_t place = position_ + static_cast<int64_t>(at);
    // Shorter than the GUID when the buffer ends within it. If the bytes there fit, Peek reads the
    // whole GUID from the stream.
    const std::string_view seen = bytes.substr(at, kHeaderGuid.size());
    if (!kHeaderGuid.starts_with(seen)) continue;
    if (seen == kHeaderGuid || Peek(place, kHeaderGuid.size()) == kHeaderGuid) {
      // After a seek back an earlier place may be found, and the earliest one holds.
      end_ = std::min(place, end_.value_or(place));
      return;
    }
  }
}

HRESULT AsfInput::Seek(int64_t position) {
  if (position > kLargestPosition) return E_FAIL;
  position_ = begin_ + position;
  return S_OK;
}

HRESULT AsfInput::GetSize(int64_t* size) {
  const HRESULT result = arriving_ ? arriving_->GetSize(size) : stream_->GetSize(size);
  if (FAILED(result)) return result;
  if (end_) *size = std::min(*size, *end_);
  // INT64_MAX is passed on as it is, not made smaller by the beginning.
  if (*size != INT64_MAX) *size = std::max<int64_t>(*size - begin_, 0);
  return result;
}

HRESULT AsfInput::IsEOF(bool* eof) {
  *eof = end_ && position_ >= *end_;
  return *eof ? S_OK : stream_->IsEOF(eof);
}

std::optional<int64_t> AsfInput::FindNextEntry() {
  char skipped[8192];
  // Reads on from the current position until Read gives nothing, at the found end or the stream's.
  // The position stays there, and the result is empty if no further header came.
  for (uint32_t count = 1; count > 0;) Read(skipped, sizeof(skipped), &count);
  return end_;
}

}  // namespace codecs
