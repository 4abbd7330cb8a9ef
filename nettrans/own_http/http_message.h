// One request or answer on its way in: finds its end, undoes its codings, and
// collects its body or streams it to a receiver.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "nettrans/common/chunked_body_decoder.h"
#include "nettrans/own_http/body_stream.h"
#include "nettrans/own_http/codec/body_frame.h"
#include "nettrans/own_http/codec/http_head_parser.h"

namespace zenmo_network::detail {

// Invalid is a message that breaks off, is malformed or too large, or has another
// range than its receiver asked for. Bytes may be split anywhere.
class HttpMessage {
 public:
  static constexpr size_t kLargestHead = 64 << 10;
  static constexpr int64_t kLargestPeerBody = 1 << 20;
  static constexpr int64_t kLargestAnswer = 256 << 20;

  // The limit is for a body that is collected, before and after inflating. The caller
  // is the one who waits for this message, if anybody does.
  explicit HttpMessage(int64_t body_limit, std::optional<HttpCaller> caller = std::nullopt)
      : body_limit_(body_limit), caller_(std::move(caller)) {}

  // Takes bytes from the front of the input; those of the next message stay. True when
  // the message has ended, valid or not.
  bool Parse(std::span<const uint8_t>* input);
  // No more bytes come: 0 when the peer closed, else an error below 0. Ends the message.
  void EndOfInput(int32_t error);

  // Whether all that has come is this text and a zero byte.
  bool MatchesPolicyRequest(std::string_view request) const;
  const HttpHead& head() const { return parser_.head(); }
  // Of the memory that it takes.
  size_t held_bytes() const { return head_bytes_.size() + body_.size(); }

  // Of a message that has ended. An invalid one has no body, nor has a streamed one.
  RecvPackage TakeResult();

 private:
  enum State { kInHead, kInBody, kValid, kInvalid };
  enum BodyUse { kCollect, kStream, kDiscard };

  void ParseHead(std::span<const uint8_t>* input);
  void BeginBody();
  bool BeginStream(nettrans::HttpStreamReceiver* receiver);
  void ParseBody(std::span<const uint8_t>* input);
  void TakeBodyBytes(std::span<const uint8_t> bytes);
  void Complete();
  bool DecodeBody();
  void Fail(int32_t error = -1);

  const int64_t body_limit_;
  const std::optional<HttpCaller> caller_;
  State state_ = kInHead;

  std::string head_bytes_;
  HttpHeadParser parser_;

  int64_t body_length_ = -1;  // -1 until the last chunk, or the end of the connection
  int64_t received_ = 0;
  std::optional<ChunkedBodyDecoder> chunks_;
  BodyUse use_ = kCollect;
  std::optional<BodyStream> stream_;
  std::vector<uint8_t> body_;
  uint8_t frame_kind_ = kPlainBody;
};

}  // namespace zenmo_network::detail
