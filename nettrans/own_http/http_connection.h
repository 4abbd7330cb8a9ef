// One TCP connection of the own client: to a server, for one request at a time, or
// from a peer, whose requests the owner answers.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "nettrans/common/tick_timeout.h"
#include "nettrans/own_http/http_message.h"
#include "nettrans/own_http/tcp/tcp_socket.h"

namespace zenmo_network::detail {

// How long a connection may stay silent, and a peer take for a request, however busy it looks.
struct HttpIdleLimits {
  base::TimeDelta normal = base::TimeDelta::FromSeconds(6);
  base::TimeDelta upload = base::TimeDelta::FromSeconds(12);
  base::TimeDelta request = base::TimeDelta::FromSeconds(30);
};

// On the client's thread. After each call the client looks whether it is closed, and
// what it waits for. Every request ends in exactly one package, its answer or an
// invalid one, unless it is abandoned.
class HttpConnection {
 public:
  // What all connections of a client share.
  struct Context {
    std::function<void(RecvPackage message)> receive;
    std::function<uint64_t()> make_key;
    std::string policy_request;
    std::string policy_response;
    HttpIdleLimits idle_limits;
  };
  enum Role { kToServer, kFromPeer };

  HttpConnection(const Context* context, TcpSocket socket, Role role);

  uint64_t key() const { return key_; }
  int descriptor() const { return socket_.descriptor(); }
  bool is_connecting() const { return connecting_; }
  bool is_closed() const { return closed_; }
  bool is_from_peer() const { return role_ == kFromPeer; }
  // Of a peer: whether it has sent a whole request, and when the exchange began.
  bool owes_answer() const { return owes_answer_; }
  base::TimeTicks exchange_begun() const { return exchange_begun_; }
  size_t held_bytes() const { return message_->held_bytes(); }
  // MessageLoop's modes.
  int WantedEvents() const;

  // Whether it leads there, and its last request was answered.
  bool CanBeReusedFor(zenmo::SocketAddress target) const;
  void SendRequest(PreparedRequest request);
  void SendResponse(std::string_view bytes);

  // Without a notice.
  void Close() { closed_ = true; }

  void OnReady(int modes);
  // Every 50 ms: the idle limit, and the caller's wish to end.
  void CheckPeriodically();

 private:
  bool StillWanted();
  void NoteActivity();
  void BeginMessage();

  void Receive();
  void Parse(std::span<const uint8_t> bytes);
  void OnEndOfInput(int32_t error);
  void DeliverMessage();

  bool HasOutput() const;
  void Flush();
  bool RefillFromForm();
  void OnAllSent();

  void Fail(int32_t error);
  void FailUpload();

  const Context* const context_;
  const Role role_;
  const uint64_t key_;
  TcpSocket socket_;
  bool connecting_;
  bool closed_ = false;
  bool uploading_ = false;
  TickTimeout idle_;

  std::optional<HttpCaller> caller_;  // who waits for the server's answer
  std::optional<HttpMessage> message_;

  bool owes_answer_ = false;  // these four are a peer's
  base::TimeTicks exchange_begun_ = base::TimeTicks::Now();
  bool close_after_answer_ = false;
  bool input_ended_ = false;

  std::vector<uint8_t> output_;
  size_t output_sent_ = 0;
  bool output_is_form_ = false;
  std::unique_ptr<MultipartFormBuilder> form_;
};

}  // namespace zenmo_network::detail
