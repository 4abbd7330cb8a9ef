// Posts reports, and waits for the answer.
#pragma once

#include <string>
#include <string_view>

namespace faultmail {

class HttpPoster {
 public:
  HttpPoster();

  // What has arrived of the reply, `most` bytes at most. Empty when the request fails, the
  // status isn't one of 200 to 299, or the reply has no Content-Length.
  std::string Post(const std::string& url, std::string_view body, size_t most) const;

  // Keeps nothing of the reply.
  void PostZip(const std::string& url, std::string_view archive) const;

 private:
  const std::string user_agent_;
};

}  // namespace faultmail
