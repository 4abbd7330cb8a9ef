// libcurl's objects as handles that free themselves, set up as every HTTP transfer
// of the system needs them.
//
//   curl::StringList headers;  // outlives the transfer
//   headers.Append("Expect:");
//   curl::Easy easy = curl::NewEasy();
//   curl_easy_setopt(easy.get(), CURLOPT_URL, curl::EscapeUrl(url).c_str());
//   curl_easy_setopt(easy.get(), CURLOPT_HTTPHEADER, headers.get());
//   if (curl_easy_perform(easy.get()) == CURLE_OK) status = curl::ResponseCode(easy);
//
// One thread uses a handle at a time.
#pragma once

#include <curl/curl.h>

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace curl {

template <auto free>
struct Free {
  template <class T>
  void operator()(T* object) const {
    free(object);
  }
};

// An easy handle that is freed leaves its multi handle by itself.
using Easy = std::unique_ptr<CURL, Free<curl_easy_cleanup>>;
using Multi = std::unique_ptr<CURLM, Free<curl_multi_cleanup>>;
using Url = std::unique_ptr<CURLU, Free<curl_url_cleanup>>;
using Text = std::unique_ptr<char, Free<curl_free>>;

// Header lines and the like. libcurl doesn't copy a list that it is given.
class StringList {
 public:
  // Throws std::bad_alloc.
  void Append(const std::string& text);
  // The line of a header, also of one with an empty value.
  void AppendHeader(const std::string& name, const std::string& value);
  curl_slist* get() const { return list_.get(); }

 private:
  std::unique_ptr<curl_slist, Free<curl_slist_free_all>> list_;
};

// Sets libcurl up, once and for good. NewEasy and NewMulti do it by themselves.
void Initialize();

// A transfer that speaks HTTP and HTTPS only, follows up to 20 redirects, raises no
// signal, and can be freed without waiting for its name look-up. It checks
// certificates against the file of the setting CA_BUNDLE; by default that is
// curl-ca-bundle.crt beside the program or, without one, the system's store. It
// obeys the proxy of the environment until SetProxy. Null without memory.
Easy NewEasy();
Multi NewMulti();

// "host:port" of an HTTP proxy, or empty for none, whatever the environment says. HTTPS goes
// through a tunnel, and plain HTTP as a request to the proxy.
struct Proxy {
  std::string host_and_port;
  std::string user;
  std::string password;
};
bool SetProxy(const Easy& easy, const Proxy& proxy);

// For a URL whose host is a name: connects to `address` instead, while the
// certificate is still checked against the name. Redirects to other hosts go their
// own way. `list` outlives the transfer.
void ConnectTo(const Easy& easy, const std::string& name, const std::string& address,
               StringList* list);

// Makes the transfer a POST. `body` outlives it.
void SetPostBody(const Easy& easy, std::string_view body);

// Has a compressed body decoded. libcurl offers its encodings to the server unless
// the headers have an Accept-Encoding line.
void DecodeContent(const Easy& easy);

// Of the latest response: 0, -1 and empty while they are unknown.
int ResponseCode(const Easy& easy);
int64_t ContentLength(const Easy& easy);
std::string PrimaryIp(const Easy& easy);

// Blanks, control characters and bytes above 127 behind the host as %XX: libcurl
// refuses or passes on what a server can't read.
std::string EscapeUrl(std::string_view url);

}  // namespace curl
