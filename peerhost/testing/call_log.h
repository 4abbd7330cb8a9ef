// What the service has asked of a test's stand-in for an object of the core.
#pragma once

#include <gtest/gtest.h>

#include <mutex>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "peerhost/testing/test_host.h"

namespace transfer {

// From any thread.
class CallLog {
 public:
  // One line: the name and the arguments, with blanks between.
  template <class... Args>
  void Add(const char* name, const Args&... args) {
    std::ostringstream line;
    line << name;
    ((line << ' ' << args), ...);
    std::lock_guard hold(mutex_);
    lines_.push_back(line.str());
  }

  // Those since the last call.
  std::vector<std::string> Take() {
    std::lock_guard hold(mutex_);
    return std::exchange(lines_, {});
  }

 private:
  std::mutex mutex_;
  std::vector<std::string> lines_;
};

// A request, what it has to ask of the core, and what it has to answer.
struct Exchange {
  MessageId id;
  const char* members;
  std::vector<std::string> calls;
  std::vector<std::string> answers = {};
};

// Each request has the body "body".
inline void ExpectExchanges(TestHost& host, CallLog& log, const std::vector<Exchange>& exchanges) {
  for (const Exchange& exchange : exchanges) {
    SCOPED_TRACE(std::to_string(exchange.id.type) + " " + exchange.members);
    host.Send(exchange.id, exchange.members, "body");
    EXPECT_EQ(host.Rest(), exchange.answers);
    EXPECT_EQ(log.Take(), exchange.calls);
  }
}

}  // namespace transfer
