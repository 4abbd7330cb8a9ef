// A request of the URL request stack, and its attempts.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "nettrans/include/http_quality.h"
#include "platform/base/callback.h"
#include "platform/base/time.h"
#include "platform/net/curl.h"
#include "platform/net/gurl.h"

namespace nettrans_http {

inline constexpr int32_t kMethodGet = 0;
inline constexpr int32_t kMethodPost = 1;  // any other number is GET

using HeaderMap = std::map<std::string, std::string>;
using DataCallback = base::Callback<void(int32_t total_length, const uint8_t* data, int32_t size,
                                         uint64_t request_id)>;

struct AckHttpResponse {
  uint64_t request_id = 0;
  int32_t result = 0;  // a net::Error
  int32_t status = 0;  // 0 with an error
  std::vector<uint8_t> body;
};

struct AckHttpRequest {
  bool is_streaming() const { return data_callback && stream_done_callback; }

  uint64_t request_id = 0;
  GURL url;
  int32_t method = kMethodGet;
  base::Callback<void(const AckHttpResponse&)> completion;  // may be empty
  HeaderMap headers;
  std::string body;
  curl::Proxy proxy;
  DataCallback data_callback;
  base::Callback<void(int32_t error, int32_t status)> stream_done_callback;
};

// One try of a request, at one server.
struct AckHttpAttempt {
  uint64_t request_id = 0;
  std::string host_name;  // that the request is meant for
  GURL url;               // with the server for its host
  HeaderMap headers;
  std::shared_ptr<const std::string> post_body;  // null for a GET
  curl::Proxy proxy;
  DataCallback data_callback;  // without one the body is collected
  base::Callback<void(AckHttpResponse, const zenmo_network::NetQualityStatData&)> completion;
  base::TimeDelta timeout = base::TimeDelta::FromSeconds(6);  // without any data
};

}  // namespace nettrans_http
