// The client for "mmsh", the second choice for "mms", and the fallback for "http".
#pragma once

#include "playcore/sources/protocols/http/http_stream.h"
#include "playcore/sources/protocols/packets/asf_header.h"
#include "playcore/sources/protocols/packets/packet_buffer.h"

namespace playcore {

// One request describes the stream, a second one on a new connection plays it. Gives an ASF
// file for each entry of the server's playlist, one behind the other. When the server answers
// with ordinary content, it is the HTTP client from then on.
class MmsHttpStream : public HttpStream {
 public:
  using HttpStream::HttpStream;

  bool Start() override;
  int Read(void* buffer, int size) override;
  bool IsIncomplete(int64_t received) const override {
    return (!is_framed_ || !is_finished_) && received < size_;
  }

 private:
  HttpMessage Request(std::string_view method, const std::vector<std::string>& lines) const;
  // On a new connection. Notes the id that the server gives us.
  std::optional<HttpMessage> Get(const std::vector<std::string>& lines);
  std::string ClientIdLine() const;
  bool Describe();
  bool Play();

  bool ReceivePacket();
  // False for a header that is too large, or is whole and has no file properties.
  bool CollectHeader(std::string_view part);
  bool HasWholeHeader() const;
  void KeepAlive();

  bool is_framed_ = false;
  uint32_t client_id_ = 0;
  std::string header_;  // of the current entry, as far as it has come
  bool is_first_entry_ = true;
  size_t packet_size_ = 0;
  int64_t packet_count_ = 0;
  PacketBuffer buffer_;
  Connection keep_alive_{stop_};
};

}  // namespace playcore
