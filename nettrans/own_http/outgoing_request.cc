#include "nettrans/own_http/outgoing_request.h"

#include "nettrans/common/http_url.h"
#include "nettrans/common/send_type.h"
#include "nettrans/own_http/codec/body_frame.h"
#include "nettrans/own_http/codec/http_headers.h"
#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

void AppendToQuery(std::string* uri, const std::string& name, const std::string& value) {
  *uri += (uri->find('?') == uri->npos ? '?' : '&') + name + '=' + value;
}

// What a proxy is asked for.
std::string AbsoluteUri(const OutgoingRequest& request) {
  if (request.host_name.empty()) {
    return "http://" + zenmo::SockAddrToString(request.destination.ip) + ":" +
           std::to_string(request.destination.port) + "/";
  }
  return "http://" + request.host_name + (request.uri.starts_with('/') ? "" : "/") + request.uri;
}

std::string HostOf(const OutgoingRequest& request) {
  if (!request.host_name.empty()) return request.host_name;
  const uint16_t port = request.destination.port;
  return zenmo::SockAddrToString(request.destination.ip) +
         (port == 80 ? "" : ":" + std::to_string(port));
}

// All but the query and what depends on the body.
HttpRequestHeader MakeHeader(const OutgoingRequest& request) {
  HttpRequestHeader header;
  header.SetHeaders(request.headers);
  header.method = request.send_type & kHttpGet ? HttpRequestHeader::kGet : HttpRequestHeader::kPost;
  header.version = 1;
  const char* const mode = request.send_type & kKeepAlive ? "keep-alive" : "close";
  if (const std::optional<ProxySettings>& proxy = request.proxy) {
    header.uri = AbsoluteUri(request);
    header.proxy_connection = mode;
    if (request.send_type & kProxyProbe) header.content_type = "text/html";
    if (!proxy->user.empty()) {
      header.proxy_authorization =
          "Basic " + base::Base64Encode(proxy->user + ":" + proxy->password);
    }
  } else {
    header.uri = request.uri.empty() ? "/" : request.uri;
    header.connection = mode;
  }
  if (header.content_type.empty()) header.content_type = "*/*";
  if (header.host.empty()) header.host = HostOf(request);
  return header;
}

HttpPairs BuildRangeHeader(nettrans::HttpStreamReceiver* receiver) {
  const int64_t start = receiver ? receiver->GetRangeStart() : -1;
  if (start == -1) return {};
  const int64_t length = receiver->GetRangeLength();
  return {{"Range", (receiver->UseCapitalRangeUnit() ? "Bytes=" : "bytes=") +
                        std::to_string(start) + "-" +
                        (length == -1 ? "" : std::to_string(start + length - 1))}};
}

}  // namespace

std::optional<PreparedRequest> PrepareRequest(const OutgoingRequest& request) {
  PreparedRequest prepared;
  prepared.target = request.proxy ? request.proxy->address : request.destination;
  prepared.caller = request.caller;
  if (prepared.target.ip == 0 || prepared.target.port == 0) return std::nullopt;
  // A proxy would be asked for 0.0.0.0.
  if (request.destination.ip == 0 && request.host_name.empty()) return std::nullopt;

  std::vector<uint8_t> frame;
  std::span<const uint8_t> body = request.body;
  if ((request.send_type & 0xFF) == kFramedCommand) body = frame = BuildScrambledFrame(body);
  if (!body.empty() && request.upload) return std::nullopt;

  HttpRequestHeader header = MakeHeader(request);
  const bool get = header.method == HttpRequestHeader::kGet;
  HttpPairs fields = request.parameters;
  if (get || !body.empty()) {
    for (const auto& [name, value] : fields) AppendToQuery(&header.uri, name, UrlEncode(value));
    fields.clear();
  }
  if (get && !body.empty()) {
    AppendToQuery(&header.uri, "content", base::HexEncode(body.data(), body.size()));
    body = {};
  }
  header.content_length = std::ssize(body);

  if (!fields.empty() || request.upload) {
    prepared.form = std::make_unique<MultipartFormBuilder>(std::move(fields));
    if (request.upload && !prepared.form->SetFile(*request.upload)) {
      request.caller.ticket->upload_failed = true;
      return std::nullopt;
    }
    header.SetHeaders(prepared.form->BuildHeaders());
  }
  header.SetHeaders(BuildRangeHeader(request.caller.receiver.get()));

  std::optional<std::string> head = header.Serialize();
  if (!head) return std::nullopt;
  prepared.bytes = std::move(head->append(body.begin(), body.end()));
  return prepared;
}

}  // namespace zenmo_network::detail
