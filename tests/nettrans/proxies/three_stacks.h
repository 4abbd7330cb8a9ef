// The three ways by which the core fetches a URL.
#pragma once

#include <string>

#include "tests/nettrans/own_http/http_host.h"

namespace nettrans_testing {

inline constexpr const char* kStacks[] = {"own client", "pool", "URL requests"};

// Later requests may take another stack.
inline HttpCompleted StartGet(HttpHost& host, const std::string& stack, const std::string& url,
                              int32_t own_limit_ms = -1) {
  HttpCompleted completed;
  if (stack == "own client") {
    host.network->NonblockingHttpGet(url, {}, own_limit_ms, completed.callback());
  } else {
    host.config.enableBaselibHttpLibrary = stack == "URL requests";
    host.network->SetConfig(host.config);
    host.network->NonblockingCUrlGet(url, 0, {}, completed.callback());
  }
  return completed;
}

inline HttpOutcome Get(HttpHost& host, const std::string& stack, const std::string& url) {
  return StartGet(host, stack, url).Wait();
}

}  // namespace nettrans_testing
