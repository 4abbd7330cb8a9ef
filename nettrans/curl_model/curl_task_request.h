// A request of the curl pool, as it travels from one task thread to the next.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "nettrans/curl_model/stream_queue.h"
#include "nettrans/include/network_callbacks.h"
#include "platform/net/curl.h"

namespace zenmo_network::detail {

struct CurlServerEntry {
  std::string host;        // where to connect: an address or a name
  std::string headerHost;  // the host that the request is meant for
  uint16_t httpPort = 0;   // 0 and 65535 stand for the scheme's default
  uint16_t httpsPort = 0;
};

// A POST in any other mode can't start.
enum BodyMode : int32_t {
  kPlainMode = 0,
  kAlsoPlainMode = 1,
  kScrambledMode = 2,   // the bodies of a POST and of a collected answer are frames
  kCompressedMode = 3,  // a POST sends gzip; a GET with headers asks for it
};

struct CurlTaskRequest {
  std::string scheme;
  std::string path;  // with the query
  HttpPairs headers;
  std::optional<std::string> post_body;  // none for a GET
  int32_t body_mode = kPlainMode;
  std::vector<CurlServerEntry> servers;  // the first is the current one; never empty
  curl::Proxy proxy;

  // Set by the pool.
  uint32_t id = 0;  // stays through retries
  std::shared_ptr<std::atomic<bool>> stopped;
  std::shared_ptr<StreamQueue> stream;  // without one the body is collected
};

}  // namespace zenmo_network::detail
