// A stream receiver that writes down what it hears.
#pragma once

#include <string>
#include <vector>

#include "common/request_options.h"
#include "platform/base/strings.h"

namespace nettrans_testing {

// Read it once the request has ended.
class RecordingReceiver : public zenmo::RequestOptions {
 public:
  explicit RecordingReceiver(Values values = {}) {
    values.on_data = [this](int32_t offset, const uint8_t* data, int32_t length, int32_t total,
                            uint64_t) {
      if (length > 0) body.append(data, data + length);
      calls.push_back(length < 0 ? "broken"
                                 : base::StringPrintf("%d at %d of %d", length, offset, total));
    };
    values.on_header = [this](uint64_t its_key, int32_t status, int32_t length) {
      key = its_key;
      calls.push_back(base::StringPrintf("status %d, length %d", status, length));
    };
    values.on_connect_failed = [this] { calls.push_back("connect failed"); };
    values.on_timeout = [this] { calls.push_back("timeout"); };
    values.on_receive_error = [this] { calls.push_back("receive error"); };
    Copy(std::move(values));
  }

  std::vector<std::string> calls;
  std::string body;
  uint64_t key = 0;
};

}  // namespace nettrans_testing
