// The headers of a request, in order. The case of a name doesn't count.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace net {

class HttpRequestHeaders {
 public:
  using Header = std::pair<std::string, std::string>;

  // Replaces the value of a header that is there already.
  void SetHeader(const std::string& name, const std::string& value);
  // Empty when there is none.
  std::string GetHeader(std::string_view name) const;
  const std::vector<Header>& headers() const { return headers_; }

  // For a log: the names alone, since any value may be a secret.
  std::string ToString() const;

 private:
  std::vector<Header> headers_;
};

}  // namespace net
