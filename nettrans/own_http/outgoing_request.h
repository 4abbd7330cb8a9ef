// A request as the own client is given it, and as it goes on the wire.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <span>

#include "common/http_stream_receiver.h"
#include "nettrans/own_http/codec/multipart_form_builder.h"
#include "nettrans/proxy/proxy_settings.h"
#include "platform/base/ref_counted.h"

namespace zenmo_network::detail {

// What the sender of a request and the client's thread tell each other meanwhile.
struct HttpTicket {
  // From the client: the connection that carries the request, 0 until there is one.
  std::atomic<uint64_t> key{0};
  // From the client: the server was reached.
  std::atomic<bool> connected{false};
  // From the client: the file failed, or its progress callback said no. No server is
  // to blame, and no other one would help.
  std::atomic<bool> upload_failed{false};
  // From the sender: unless it is answered, the connection closes without a notice.
  std::atomic<bool> abandoned{false};
};

// Who hears of a request.
struct HttpCaller {
  uint64_t serial = 0;  // of its answer, or of the notice that it failed
  std::shared_ptr<HttpTicket> ticket = std::make_shared<HttpTicket>();
  scoped_refptr<nettrans::HttpStreamReceiver> receiver;  // takes the body, if there is one

  nettrans::HttpStreamReceiver* ListeningReceiver() const {
    return ticket->abandoned ? nullptr : receiver.get();
  }
};

struct OutgoingRequest {
  uint32_t send_type = 0;
  zenmo::SocketAddress destination;
  std::optional<ProxySettings> proxy;
  uint64_t reuse_key = 0;  // of a connection to use again, if it is free and leads there
  HttpCaller caller;

  std::string uri;
  std::string host_name;  // the destination's address stands in for none
  HttpPairs headers;
  HttpPairs parameters;           // a form's fields; the query of a GET, or beside a body
  std::span<const uint8_t> body;  // of a GET it goes into the query
  std::optional<HttpUpload> upload;
};

struct PreparedRequest {
  zenmo::SocketAddress target;  // the proxy, or the destination
  std::string bytes;
  std::unique_ptr<MultipartFormBuilder> form;  // follows the bytes; may be null
  HttpCaller caller;
};

// Nothing for a request without a target, with a line break in its head, with both a
// body and a file, or whose file can't be sent.
std::optional<PreparedRequest> PrepareRequest(const OutgoingRequest& request);

}  // namespace zenmo_network::detail
