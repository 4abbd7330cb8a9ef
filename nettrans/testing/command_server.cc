#include "nettrans/testing/command_server.h"

#include <chrono>
#include <stdexcept>

namespace nettrans_testing {

using namespace zenmo_network::detail;

CommandServer::CommandServer(Answer answer)
    : answer_(std::move(answer)), udp_([this](zenmo_network::RecvPackage message) {
        OnMessage(std::move(message));
      }) {
  if (!udp_.Start(0)) throw std::runtime_error("no port for the command server");
}

std::vector<CommandServer::Request> CommandServer::WaitForRequests(size_t count) {
  std::unique_lock hold(mutex_);
  if (!arrived_.wait_for(hold, std::chrono::seconds(15),
                         [&] { return requests_.size() >= count; })) {
    throw std::runtime_error("only " + std::to_string(requests_.size()) + " commands arrived");
  }
  return requests_;
}

void CommandServer::OnMessage(zenmo_network::RecvPackage message) {
  Request request{{message.data(), message.data() + message.length()}, std::move(message),
                  base::TimeTicks::Now()};
  if (answer_) {
    const Bytes reply = answer_(request);
    const uint8_t kind = request.message.protocolVer;
    if (!reply.empty()) {
      udp_.Send(kind == kCrc16Frame ? kWithCrc16 : kind == kFragment ? kInFragments : kWithCrc32,
                request.message.socket, request.message.serial, reply);
    }
  }
  std::lock_guard hold(mutex_);
  requests_.push_back(std::move(request));
  arrived_.notify_all();
}

}  // namespace nettrans_testing
