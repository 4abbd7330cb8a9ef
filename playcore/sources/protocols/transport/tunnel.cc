#include "playcore/sources/protocols/transport/tunnel.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "playcore/sources/protocols/http/http_message.h"
#include "playcore/sources/protocols/transport/socks5_tunnel.h"

namespace playcore {
namespace {

constexpr int kDefaultProxyPort = 8080;
constexpr size_t kLongestLine = 1024;

HttpMessage ConnectRequest(const std::string& host, int port, const ParsedUrl& proxy) {
  HttpMessage request{
      "CONNECT " + EscapeRequestUri(host) + ":" + std::to_string(port) + " HTTP/1.1",
      {"Accept: */*", "Content-Type: text/html"}};
  if (proxy.user) {
    const std::string login = *proxy.user + (proxy.password ? ":" + *proxy.password : "");
    request.headers.push_back("Proxy-Authorization: Basic " + base::Base64Encode(login));
  }
  request.headers.push_back("Proxy-Connection: Keep-Alive");
  request.headers.push_back("Content-length: 0");
  return request;
}

bool IsSoundLine(const std::string& line) {
  return line.size() <= kLongestLine && line.find('\r') == line.npos;
}

bool IsGranted(const std::optional<HttpMessage>& answer) {
  return answer && answer->first_line.starts_with("HTTP/") && answer->StatusCode() / 100 == 2 &&
         IsSoundLine(answer->first_line) && std::ranges::all_of(answer->headers, IsSoundLine);
}

}  // namespace

bool ConnectViaHttpProxy(Connection* connection, const std::string& host, int port,
                         const ParsedUrl& proxy) {
  const bool connected = connection->ConnectToHost(proxy.host, proxy.PortOr(kDefaultProxyPort)) &&
                         connection->Send(ConnectRequest(host, port, proxy).ToText()) &&
                         IsGranted(HttpMessage::Read(connection));
  if (!connected) connection->Reset();
  return connected;
}

bool ConnectThroughTunnel(Connection* connection, const std::string& host, int port,
                          const StreamOptions& options) {
  if (options.socks5_proxy) {
    if (ConnectViaSocks5(connection, host, port, *options.socks5_proxy)) return true;
  } else if (options.http_proxy) {
    if (ConnectViaHttpProxy(connection, host, port, *options.http_proxy)) return true;
  }
  return connection->ConnectToHost(host, port);
}

}  // namespace playcore
