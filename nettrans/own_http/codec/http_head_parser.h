// Reads the start line and the header lines of a request or an answer.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace zenmo_network::detail {

// The httpVerb of a message.
enum HttpMessageType : int32_t { kNotHttp = 0, kGetRequest = 1, kPostRequest = 2, kResponse = 3 };

// Numbers that the head doesn't tell are -1.
struct HttpHead {
  enum ConnectionMode { kClose = 0, kKeepAlive = 1, kPersistent = 2 };

  HttpMessageType type = kNotHttp;
  int32_t version = 1;  // in kHttpVersions
  std::string uri;
  int32_t status = 0;
  std::string reason;

  ConnectionMode connection_mode = kClose;
  std::string content_type;
  int32_t content_length = -1;
  int32_t range_start = -1;
  int32_t range_end = -1;
  int32_t range_total = -1;
  std::string location;
  bool chunked = false;
  bool gzip = false;
};

// One object for one head.
class HttpHeadParser {
 public:
  enum Result {
    kComplete,
    kNeedMore,
    kBadStartLine,
    kBadLength,  // negative, or more than 31 bits hold
  };

  // Gets all bytes of the message so far, each time.
  Result Parse(std::string_view message);

  const HttpHead& head() const { return head_; }
  // With its empty line, once the head is complete.
  size_t head_length() const { return parsed_length_; }

 private:
  bool ParseStartLine(std::string_view line);
  bool ReadFields();

  HttpHead head_;
  Result result_ = kNeedMore;
  size_t parsed_length_ = 0;
  std::map<std::string, std::string> fields_;  // by their names in lower case
};

}  // namespace zenmo_network::detail
