// The connection of an RTSP session: requests and replies in both directions, and the frames
// of media between them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "playcore/sources/protocols/http/http_message.h"
#include "playcore/sources/protocols/protocol_stream.h"

namespace playcore {

// Of every PLAY request.
inline constexpr char kWholeRange[] = "Range: npt=0.000-";
inline constexpr char kNormalSpeed[] = "Speed: 1.000";

// What the server sends.
struct RtspMessage {
  enum Kind { kReply, kSetParameter, kGetParameter, kOptions, kAnnounce, kMedia };

  bool IsSuccess() const { return kind == kReply && head.StatusCode() / 100 == 2; }

  Kind kind;
  HttpMessage head;  // empty for media
  std::string body;
};

// On the client's thread. The signal outlives it.
class RtspChannel {
 public:
  RtspChannel(const ParsedUrl& url, const StopSignal* stop);

  // Begins afresh: nothing is known of the server, and the next request is the first.
  bool Connect(const StreamOptions& options);

  // A request for url() whose reply nobody waits for.
  void Tell(std::string_view method);
  // Gives the next message, whatever its status; nothing when none comes. The lines follow
  // "Cseq" and "Session".
  std::optional<RtspMessage> Ask(std::string_view method, const std::string& url,
                                 const std::vector<std::string>& lines);
  // With "200 OK", if it is a request.
  void Answer(const RtspMessage& message);

  // Skips the frames of other channels than 0. Nothing when what comes is damaged or cut
  // short, or doesn't begin within the time.
  std::optional<RtspMessage> Next(base::TimeDelta patience = g_stream_limits.receive_timeout);

  // Only to ask whether something has come.
  Connection* connection() { return &connection_; }

  // "rtsp://host:554", and the same with the path.
  const std::string& server_url() const { return server_url_; }
  const std::string& url() const { return url_; }
  // The last values of "Server" and "RealChallenge1".
  const std::optional<std::string>& server() const { return server_; }
  const std::optional<std::string>& challenge() const { return challenge_; }

 private:
  bool Send(std::string_view method, const std::string& url, const std::vector<std::string>& lines);
  std::optional<RtspMessage> ReceiveText();

  const std::string host_;
  const int port_;
  const std::string server_url_;
  const std::string url_;
  Connection connection_;

  uint32_t sequence_ = 1;
  uint32_t last_unawaited_ = 0;
  std::optional<std::string> server_;
  std::optional<std::string> session_;
  std::optional<std::string> challenge_;
};

}  // namespace playcore
