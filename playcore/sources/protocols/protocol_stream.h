// The base of the clients that download a stream, one for each protocol.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "playcore/sources/protocols/stream_url.h"
#include "playcore/sources/protocols/transport/stop_signal.h"

namespace playcore {

struct StreamOptions {
  Protocol protocol = Protocol::kNone;  // of the next client
  std::optional<ParsedUrl> http_proxy = {};
  std::optional<ParsedUrl> socks5_proxy = {};
};

// One thread uses a client: Start once, then Read. Both wait for the server, until a
// timeout or until the stop signal is raised. The destructor says goodbye to the server
// where the protocol has a word for it, and waits for no answer.
class ProtocolStream {
 public:
  // The signal outlives the client.
  ProtocolStream(ParsedUrl url, StreamOptions options, const StopSignal* stop)
      : url_(std::move(url)), options_(std::move(options)), stop_(stop) {}
  ProtocolStream(const ProtocolStream&) = delete;
  ProtocolStream& operator=(const ProtocolStream&) = delete;
  virtual ~ProtocolStream() = default;

  // True when the stream's bytes follow.
  virtual bool Start() = 0;
  // Up to `size` bytes, which is positive; negative for a failure. 0 is the end if
  // is_finished(), else there is nothing yet.
  virtual int Read(void* buffer, int size) = 0;
  // Of a download that is over after so many bytes: whether there should have been more.
  virtual bool IsIncomplete(int64_t received) const { return received < size_; }

  bool is_finished() const { return is_finished_; }
  // As the server tells it; 0 when it doesn't.
  int64_t size() const { return size_; }
  // The address to which the server has sent us on in place of a start; else empty.
  const std::string& location() const { return location_; }

 protected:
  const ParsedUrl url_;
  const StreamOptions options_;
  const StopSignal* const stop_;

  bool is_finished_ = false;
  int64_t size_ = 0;
  std::string location_;
};

}  // namespace playcore
