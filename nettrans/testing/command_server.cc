#include "nettrans/testing/command_server.h"

#include <chrono>
#include <stdexcept>

namespace nettrans_testing {

using namespace zenmo_network::detail;

CommandServer::CommandServer(Answer answer, Memory memory)
    : answer_(std::move(answer)),
      memory_(memory),
      udp_([this](zenmo_network::RecvPackage message) { OnMessage(std::move(message)); }) {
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
  Request request{{message.data(), message.data() + message.length()},
                  std::move(message),
                  base::TimeTicks::Now()};
  const Bytes reply = answer_ ? answer_(request) : Bytes();
  if (!reply.empty()) {
    const uint8_t kind = request.message.protocolVer;
    const bool large = kind == kFragment || reply.size() > kLargestFramePayload;
    udp_.Send(large                 ? kInFragments
              : kind == kCrc16Frame ? kWithCrc16
                                    : kWithCrc32,
              request.message.socket, request.message.serial, reply);
  }
  if (memory_ == kForget) return;
  std::lock_guard hold(mutex_);
  requests_.push_back(std::move(request));
  arrived_.notify_all();
}

}  // namespace nettrans_testing
