#include "platform/net/curl.h"

#include <netinet/in.h>
#include <netinet/tcp.h>

#include <algorithm>
#include <new>

#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/openssl_lifetime.h"
#include "platform/base/path_service.h"
#include "platform/base/settings.h"

namespace curl {
namespace {

constexpr long kMostRedirects = 20;

// Empty for the system's store.
std::string CaBundle() {
  std::string path = base::GetSetting("CA_BUNDLE", "");
  base::FilePath folder;
  if (path.empty() && base::PathService::Get(base::DIR_EXE, &folder)) {
    const base::FilePath own = folder.Append(L"curl-ca-bundle.crt");
    if (base::PathExists(own)) path = own.AsUTF8();
  }
  return path;
}

// Else the system takes a long end of an upload at once, and a slow line seems to stand still
// while that leaves.
int KeepLittleUnsent(void*, curl_socket_t socket, curlsocktype) {
  const int most = 16 << 10;
  setsockopt(socket, IPPROTO_TCP, TCP_NOTSENT_LOWAT, &most, sizeof(most));
  return CURL_SOCKOPT_OK;
}

}  // namespace

void StringList::Append(const std::string& text) {
  curl_slist* const head = curl_slist_append(list_.get(), text.c_str());
  if (!head) throw std::bad_alloc();
  if (!list_) list_.reset(head);
}

void StringList::AppendHeader(const std::string& name, const std::string& value) {
  // To libcurl, nothing behind the colon means "leave this header out".
  Append(value.empty() ? name + ";" : name + ": " + value);
}

void Initialize() {
  [[maybe_unused]] static const bool ready =
      curl_global_init(CURL_GLOBAL_ALL) == CURLE_OK || curl_global_init(0) == CURLE_OK;
}

Easy NewEasy() {
  Initialize();
  Easy easy(curl_easy_init());
  CURL* const handle = easy.get();
  if (!handle) return nullptr;
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);
  curl_easy_setopt(handle, CURLOPT_SOCKOPTFUNCTION, &KeepLittleUnsent);
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
  curl_easy_setopt(handle, CURLOPT_MAXREDIRS, kMostRedirects);
  curl_easy_setopt(handle, CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
  curl_easy_setopt(handle, CURLOPT_SSL_VERIFYPEER, 1L);
  curl_easy_setopt(handle, CURLOPT_SSL_VERIFYHOST, 2L);
  // The file alone is trusted. Without a folder beside it, a multi handle also
  // parses it once instead of for each connection.
  curl_easy_setopt(handle, CURLOPT_CAPATH, nullptr);
  const std::string bundle = CaBundle();
  if (!bundle.empty()) curl_easy_setopt(handle, CURLOPT_CAINFO, bundle.c_str());
  return easy;
}

Multi NewMulti() {
  Initialize();
  return Multi(curl_multi_init());
}

bool SetProxy(const Easy& easy, const Proxy& proxy) {
  const auto set = [&easy](CURLoption option, auto value) {
    return curl_easy_setopt(easy.get(), option, value) == CURLE_OK;
  };
  const auto text = [](const std::string& value) {
    return value.empty() ? nullptr : value.c_str();
  };
  return set(CURLOPT_PROXYTYPE, static_cast<long>(CURLPROXY_HTTP)) &&
         set(CURLOPT_PROXY, proxy.host_and_port.c_str()) && set(CURLOPT_NOPROXY, "") &&
         // What answers the CONNECT is no response to the request.
         set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L) &&
         set(CURLOPT_PROXYUSERNAME, text(proxy.user)) &&
         set(CURLOPT_PROXYPASSWORD, text(proxy.password));
}

void ConnectTo(const Easy& easy, const std::string& name, const std::string& address,
               StringList* list) {
  // Empty ports: any port, and the same one at the address.
  list->Append(name + "::" + address + ":");
  curl_easy_setopt(easy.get(), CURLOPT_CONNECT_TO, list->get());
}

void SetPostBody(const Easy& easy, std::string_view body) {
  curl_easy_setopt(easy.get(), CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
  // With a null pointer libcurl would read the body from standard input.
  curl_easy_setopt(easy.get(), CURLOPT_POSTFIELDS, body.empty() ? "" : body.data());
}

void DecodeContent(const Easy& easy) {
  curl_easy_setopt(easy.get(), CURLOPT_ACCEPT_ENCODING, "");
  // A paused transfer keeps all that its last read decodes to, and fails above
  // 64 MiB. Deflate packs up to 1032 bytes into one.
  curl_easy_setopt(easy.get(), CURLOPT_BUFFERSIZE, 60L << 10);
}

int ResponseCode(const Easy& easy) {
  long code = 0;
  curl_easy_getinfo(easy.get(), CURLINFO_RESPONSE_CODE, &code);
  return static_cast<int>(code);
}

int64_t ContentLength(const Easy& easy) {
  curl_off_t length = -1;
  curl_easy_getinfo(easy.get(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
  return length;
}

std::string PrimaryIp(const Easy& easy) {
  const char* address = nullptr;
  curl_easy_getinfo(easy.get(), CURLINFO_PRIMARY_IP, &address);
  return address ? address : "";
}

std::string EscapeUrl(std::string_view url) {
  const size_t slashes = url.find("://");
  const size_t host = slashes == url.npos ? 0 : slashes + 3;
  const size_t path = std::min(url.find_first_of("/?#", host), url.size());
  std::string escaped(url.substr(0, path));
  for (const unsigned char byte : url.substr(path)) {
    if (byte > ' ' && byte < 0x7F) {
      escaped += static_cast<char>(byte);
    } else {
      escaped += '%' + base::HexEncode(&byte, 1);
    }
  }
  return escaped;
}

}  // namespace curl
