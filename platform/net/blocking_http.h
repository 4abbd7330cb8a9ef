// One HTTP or HTTPS request on the calling thread, for the helper programs.
//
// It checks certificates, follows redirects and uses the proxy of the environment, as
// curl::NewEasy tells. It gives up after INTERNET_TIMEOUT_MS, a setting, without progress.
// Any number of threads may fetch at once.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace net {

struct BlockingRequest {
  std::string url;  // blanks, control characters and bytes above 127 get escaped
  std::string user_agent = {};
  // With one it is a POST, without Content-Type and Expect; else a GET.
  std::optional<std::string_view> body = {};
};

// Of the last response, after redirects.
struct ResponseHead {
  int status = 0;  // 0 when none came
  std::optional<int64_t> content_length;

  bool is_success() const { return status >= 200 && status <= 299; }
};

struct BlockingResult {
  enum End {
    kComplete,
    kStopped,   // by the reader
    kCutShort,  // the server closed before the end of the body
    kFailed,    // a bad URL, no connection, a timeout, too many redirects
  };
  End end = kFailed;
  ResponseHead head;
};

// Gets the body piece by piece, whatever the status. False stops the request. It must not
// throw.
using BodyReader = std::function<bool(const ResponseHead& head, std::string_view piece)>;

// Without a reader it stops at the first byte of the body.
BlockingResult FetchBlocking(const BlockingRequest& request, const BodyReader& reader = nullptr);

}  // namespace net
