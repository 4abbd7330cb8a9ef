/*
 * Turns bytes, in whatever pieces they come, into one package. ParseHead collects the head, and
 * BeginBody then settles how the end will be known, by a length, by chunks or by the end of the
 * connection, and whether the body is collected, streamed or dropped. Complete takes off the frame
 * and the gzip coding of a collected body, and Fail ends the message from any state. TakeResult
 * moves the body out, so it is for one call at the end.
 */
#include "nettrans/own_http/http_message.h"

#include <algorithm>

#include "nettrans/common/raw_inflate.h"

namespace zenmo_network::detail {
namespace {

// Heads are short: little of what follows one is copied with it.
constexpr size_t kHeadStep = 1024;

}  // namespace

// The second loop goes on with what the head left over. A message that has ended takes no more
// bytes.
bool HttpMessage::Parse(std::span<const uint8_t>* input) {
  while (state_ == kInHead && !input->empty()) ParseHead(input);
  while (state_ == kInBody && !input->empty()) ParseBody(input);
  return state_ == kValid || state_ == kInvalid;
}

void HttpMessage::EndOfInput(int32_t error) {
  if (error != 0) return Fail(error);
  // Only a body with neither a length nor chunks may end with the connection. With 4 of 10 bytes
  // received, the message is invalid.
  if (state_ != kInBody || chunks_ || body_length_ != -1) return Fail();
  if (stream_) stream_->TakeSizeAsTotal();
  Complete();
}

bool HttpMessage::MatchesPolicyRequest(std::string_view request) const {
  // The sizes must agree, so a text of 6 characters matches 7 bytes and nothing longer.
  return head_bytes_.size() == request.size() + 1 && head_bytes_.starts_with(request) &&
         head_bytes_.back() == '\0';
}

RecvPackage HttpMessage::TakeResult() {
  RecvPackage result;
  result.protocolVer = kPlainBody;
  result.httpVerb = head().type;
  result.httpVersion = head().version;
  result.httpResponseCode = head().status;
  result.uri = head().uri;
  // An invalid message still tells what its head said, such as the URI, but has no body, location
  // or frame kind.
  result.validPackage = state_ == kValid;
  if (result.validPackage) {
    result.protocolVer = frame_kind_;
    result.location = head().location;
    result.buffer = std::move(body_);
  }
  return result;
}

// After a bad start line nothing more happens, until the connection is idle or the
// bytes are too many.
void HttpMessage::ParseHead(std::span<const uint8_t>* input) {
  const size_t known = head_bytes_.size();
  // With 65,000 bytes known, at most 536 more fit. At 65,536 the step is 0, which fails the
  // message below, as the input is never empty here.
  const size_t step = std::min({input->size(), kHeadStep, kLargestHead - known});
  head_bytes_.append(input->begin(), input->begin() + step);
  const HttpHeadParser::Result result = parser_.Parse(head_bytes_);
  if (step == 0 || result == HttpHeadParser::kBadLength) return Fail();

  // Bytes copied beyond the head stay in the input for the body: with 1024 known and a head of
  // 1100, only 76 are taken.
  const bool complete = result == HttpHeadParser::kComplete;
  *input = input->subspan(complete ? parser_.head_length() - known : step);
  if (!complete) return;
  head_bytes_.clear();
  if (head().status / 100 == 1) {
    parser_ = {};  // the real answer follows
  } else {
    BeginBody();
  }
}

void HttpMessage::BeginBody() {
  // Comes first, since Complete and Fail below replace it.
  state_ = kInBody;
  // These two have no body whatever length they give, and so end at once.
  body_length_ = head().status == 204 || head().status == 304 ? 0 : head().content_length;
  if (body_length_ == -1 && head().chunked) chunks_.emplace();

  nettrans::HttpStreamReceiver* const receiver = caller_ ? caller_->ListeningReceiver() : nullptr;
  // A redirect isn't shown to the receiver. It is collected, and its location goes into the
  // package.
  if (receiver && head().status / 100 != 3) {
    if (!BeginStream(receiver)) return Fail();
  } else if (body_length_ > body_limit_) {
    return Fail();
  }
  if (body_length_ == 0) Complete();
}

// False for another range than the one asked for.
bool HttpMessage::BeginStream(nettrans::HttpStreamReceiver* receiver) {
  const int32_t start = receiver->GetRangeStart();
  const int32_t length = receiver->GetRangeLength();
  if (!receiver->IsHeaderReported()) {
    receiver->OnResponseHeader(caller_->ticket->key, 0, head().status,
                               static_cast<int32_t>(body_length_));
  }
  // -1 is no wish. With a start of 100 asked for and 0 in the answer, the message fails, after the
  // receiver has seen the header.
  if ((start != -1 && start != head().range_start) || (length != -1 && length != body_length_)) {
    return false;
  }
  // The body of an error status is read to its end but not kept, so the receiver gets no bytes of
  // it.
  use_ = head().status / 100 == 2 ? kStream : kDiscard;
  if (use_ == kStream) stream_.emplace(*caller_, head().range_total);
  return true;
}

void HttpMessage::ParseBody(std::span<const uint8_t>* input) {
  std::span<const uint8_t> piece = *input;
  if (chunks_) {
    // The decoder moves the input on by itself and sets the piece to the data that it found.
    const ChunkedBodyDecoder::Result result = chunks_->Decode(input, &piece);
    if (result == ChunkedBodyDecoder::kMalformed) return Fail();
    if (result == ChunkedBodyDecoder::kFinished) return Complete();
  } else {
    // With 4 of 10 bytes received and 20 in the input, 6 are taken and 14 stay for the next
    // message.
    if (body_length_ != -1)
      piece = piece.first(std::min(std::ssize(piece), body_length_ - received_));
    *input = input->subspan(piece.size());
  }
  TakeBodyBytes(piece);
  // Without a known length this never holds, because received_ is never -1.
  if (state_ == kInBody && received_ == body_length_) Complete();
}

void HttpMessage::TakeBodyBytes(std::span<const uint8_t> bytes) {
  // Counted before anything is stored, so a body over the limit is refused without growing the
  // buffer.
  received_ += std::ssize(bytes);
  // A receiver's offsets have 31 bits.
  if (received_ > (use_ == kCollect ? body_limit_ : INT32_MAX)) return Fail();
  if (use_ == kStream) stream_->Append(bytes);
  if (use_ == kCollect) body_.insert(body_.end(), bytes.begin(), bytes.end());
}

void HttpMessage::Complete() {
  if (stream_) stream_->Finish(0);
  state_ = DecodeBody() ? kValid : kInvalid;
}

bool HttpMessage::DecodeBody() {
  // The frame comes off first, as the gzip coding is of the data inside it.
  std::optional<BodyFrame> frame = DecodeBodyFrame(body_);
  // A GET without a body may carry its content in the query. If that can't be decoded, the request
  // is invalid.
  if (head().type == kGetRequest && body_.empty() && HasContentQuery(head().uri)) {
    if (const auto content = DecodeContentQuery(head().uri)) frame = DecodeBodyFrame(*content);
    if (!frame) return false;
  }
  if (frame) {
    frame_kind_ = frame->kind;
    body_ = std::move(frame->data);
  }
  if (!head().gzip || body_.empty()) return true;
  // The limit holds again for the inflated size, so a small body can't grow past it.
  std::optional<std::vector<uint8_t>> inflated = RawInflate(body_, body_limit_);
  if (inflated) body_ = std::move(*inflated);
  return inflated.has_value();
}

void HttpMessage::Fail(int32_t error) {
  state_ = kInvalid;
  // A receiver whose stream has begun hears of the error. Before that, only the invalid package
  // tells.
  if (stream_) stream_->Finish(error);
}

}  // namespace zenmo_network::detail
