// A URL in its canonical form.
#pragma once

#include <string>
#include <string_view>

// Scheme and host are in lower case; blanks, control characters and bytes above 127
// behind the host are escaped. Login and fragment are left out. All texts of an
// invalid URL are empty.
class GURL {
 public:
  GURL() = default;
  explicit GURL(std::string_view text);

  bool is_valid() const { return !scheme_.empty(); }
  std::string spec() const;

  bool SchemeIs(std::string_view scheme) const { return scheme_ == scheme; }
  bool SchemeIsHTTPOrHTTPS() const { return SchemeIs("http") || SchemeIs("https"); }
  const std::string& host() const { return host_; }
  bool HostIsIPAddress() const;
  // -1 for none, and for the default port of the scheme.
  int IntPort() const { return port_; }
  // With the default port of HTTP and HTTPS; -1 for none.
  int EffectiveIntPort() const;
  // With the query, as a request names it.
  const std::string& PathForRequest() const { return path_; }

  // The same URL on another host.
  GURL WithHost(std::string_view host) const;

 private:
  std::string scheme_;
  std::string host_;
  int port_ = -1;
  std::string path_;  // with the query
};
