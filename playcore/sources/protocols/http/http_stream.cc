/*
 * Fetches an address with one GET and gives out the response's body. Start connects, sends the
 * request through Exchange, and turns down a body that begins with media frames; BeginBody then
 * sets size_, which Read compares with delivered_ to find the end. A redirect makes Start fail
 * with location_ set, and isn't followed here.
 */
#include "playcore/sources/protocols/http/http_stream.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "playcore/sources/protocols/transport/socks5_tunnel.h"

namespace playcore {
namespace {

constexpr int kDefaultPort = 80;
constexpr int kDefaultProxyPort = 8080;

bool IsRedirect(int code) { return code == 301 || code == 302 || code == 303 || code == 307; }

}  // namespace

bool HttpStream::Start() {
  if (!Connect()) return false;
  HttpMessage request{HttpRequestLine("GET", RequestUri()), {"Accept: */*", "User-Agent: MSDL"}};
  if (auto login = BasicAuthorization(url_)) request.headers.push_back(std::move(*login));
  request.headers.push_back(HostHeader());
  request.headers.push_back("Connection: Close");
  const std::optional<HttpMessage> response = Exchange(request);
  // The check comes before any body is handed out, and puts back the two bytes it reads, so Read
  // still begins at the first one.
  if (!response || BeginsWithFrame(*response)) return false;
  BeginBody(*response);
  return true;
}

int HttpStream::Read(void* buffer, int size) {
  // With 90 of 100 bytes delivered, a request for 40 is cut to 10, and the next one finds the end
  // without touching the connection. When size_ is 0 the length is unknown, and the body lasts
  // until the connection ends. Callers must ask for at least one byte, since a count of 0 means
  // the end.
  if (size_ > 0) size = static_cast<int>(std::min<int64_t>(size, size_ - delivered_));
  const int count = size > 0 ? connection_.ReadSome(buffer, size) : 0;
  if (count == 0) is_finished_ = true;
  if (count > 0) delivered_ += count;
  return count;
}

HttpStream::Server HttpStream::ConnectTarget() const {
  const std::optional<ParsedUrl>& proxy = options_.http_proxy;
  return proxy ? Server{proxy->host, proxy->PortOr(kDefaultProxyPort)}
               : Server{url_.host, url_.PortOr(kDefaultPort)};
}

bool HttpStream::Connect() {
  const auto [host, port] = ConnectTarget();
  const std::optional<ParsedUrl>& proxy = options_.socks5_proxy;
  // With both kinds of proxy set, the SOCKS5 proxy is asked for a way to the HTTP proxy, which
  // ConnectTarget prefers to the address's own host.
  return (proxy && ConnectViaSocks5(&connection_, host, port, *proxy)) ||
         connection_.ConnectToHost(host, port);
}

std::string HttpStream::RequestUri() const {
  if (options_.http_proxy) return url_.WithoutLogin();
  return url_.path.empty() ? "/" : url_.path;
}

std::string HttpStream::HostHeader() const {
  // This names the address's server even when the request goes to a proxy. The host is cut after
  // 220 characters.
  return base::StringPrintf("Host: %.220s:%d", EscapeRequestUri(url_.host).c_str(),
                            url_.PortOr(kDefaultPort));
}

std::optional<HttpMessage> HttpStream::Exchange(const HttpMessage& request) {
  if (!connection_.Send(request.ToText())) return std::nullopt;
  std::optional<HttpMessage> response = HttpMessage::Read(&connection_);
  if (!response) return std::nullopt;
  const int code = response->StatusCode();
  if (code >= 200 && code <= 299) return response;
  // Both are required: a 304 with a Location, or a 302 without one, is a plain failure.
  if (auto location = response->FindHeader("Location"); location && IsRedirect(code)) {
    location_ = std::move(*location);
  }
  return std::nullopt;
}

bool HttpStream::MayBeFramed(const HttpMessage& response) {
  constexpr std::string_view kTypes[] = {"application/octet-stream",
                                         "application/vnd.ms.wms-hdr.asfv1",
                                         "application/x-mms-framed", "video/x-ms-asf"};
  const std::string type = base::ToLowerASCII(response.FindHeader("Content-Type").value_or(""));
  // The whole value has to match, so a type followed by parameters doesn't count.
  return std::ranges::count(kTypes, type) > 0;
}

bool HttpStream::BeginsWithFrame(const HttpMessage& response) {
  if (!MayBeFramed(response)) return false;
  char start[2];
  const int count = connection_.ReadExact(start, sizeof(start));
  // A negative count would turn into a huge length for the view.
  const std::string_view bytes(start, std::max(count, 0));
  connection_.PushBack(bytes);
  return bytes == "$H" || bytes == "$M";
}

void HttpStream::BeginBody(const HttpMessage& response) {
  int64_t length = 0;
  base::StringToInt64(response.FindHeader("Content-Length").value_or(""), &length);
  // A missing or negative length becomes 0, which Read takes as unknown.
  size_ = std::max<int64_t>(length, 0);
}

}  // namespace playcore
