// What the host's network calls with its reply.
#pragma once

#include <functional>
#include <string>

#include "common/unknown.h"
#include "deferred/include/host_contexts.h"

namespace lyric::internal {

class NetworkResponseHelper : public zenmo::Implements<INetworkResponser> {
 public:
  // Called on the thread of the reply, with a body of its own. It holds a weak
  // reference to who asked, and brings the reply to that one's runner.
  using Function = std::function<void(NetworkErrorType, const std::string& body)>;

  explicit NetworkResponseHelper(Function function) : function_(std::move(function)) {}

  void OnResponse(NetworkErrorType type, const char* body, int length) override {
    function_(type, body && length > 0 ? std::string(body, length) : std::string());
  }

 private:
  const Function function_;
};

// False without a network, or when it refuses: there will be no reply.
inline bool HttpGet(INetworkContext* network, const std::string& url,
                    NetworkResponseHelper::Function reply) {
  constexpr int kTimeoutMs = 10'000;
  auto responser = zenmo::Make<NetworkResponseHelper>(std::move(reply));
  return network && network->HttpGet(url, kTimeoutMs, responser.get());
}

}  // namespace lyric::internal
