#include "nettrans/neighbourhood/relay/relay_registration.h"

#include <utility>

#include "nettrans/common/core_log.h"

namespace zenmo_network::detail {
namespace {

constexpr int kMostFailedObtains = 3;
constexpr size_t kMostCandidates = 5;
constexpr int32_t kLargestAnswer = 32768;
constexpr int32_t kCandidateCommandMs = 5000;
constexpr int32_t kAnnouncementServers = 1;  // the command whose servers get it

}  // namespace

void RelayRegistration::SetEnabled(bool enabled) {
  std::lock_guard hold(mutex_);
  enabled_ = enabled;
}

void RelayRegistration::RunRound() {
  std::unique_lock hold(mutex_);
  if (connected_) {
    if (!IsLongerAgo(last_alive_, context_.times.keep_alive)) return;
    connected_ = false;  // until the answer comes
    last_asked_ = base::TimeTicks::Now();
    context_.Send(relay_, {RelayDatagram::kKeepAlive});
    return;
  }
  if (context_.own.is_reachable() || !IsLongerAgo(last_asked_, context_.times.relay_retry)) return;
  if (TryAgain()) return;
  hold.unlock();
  ObtainCandidates();
}

bool RelayRegistration::TryAgain() {
  if (!std::exchange(may_repeat_, false)) return TakeCandidate();
  Register();
  return true;
}

bool RelayRegistration::TakeCandidate() {
  if (candidates_.empty()) return false;
  const zenmo::SocketAddress candidate = candidates_.back();
  candidates_.pop_back();
  if (!enabled_) return true;
  relay_ = candidate;
  may_repeat_ = true;
  last_asked_ = base::TimeTicks::Now();
  announce_pending_ = true;
  Register();
  return true;
}

void RelayRegistration::Register() {
  context_.statistics.EnterState(RelayStatistics::kRegistering);
  context_.Send(relay_, {RelayDatagram::kRegister});
}

void RelayRegistration::MarkAlive() {
  connected_ = true;
  may_repeat_ = true;
  last_alive_ = base::TimeTicks::Now();
}

bool RelayRegistration::IsRelay(uint32_t ip) const {
  std::lock_guard hold(mutex_);
  return ip != 0 && relay_.ip == ip;
}

void RelayRegistration::OnAccepted(zenmo::SocketAddress sender, uint32_t relay_id) {
  std::lock_guard hold(mutex_);
  if (sender.ip != relay_.ip) return;
  relay_ = sender;
  relay_id_ = relay_id;
  MarkAlive();
  context_.statistics.EnterState(RelayStatistics::kConnected);

  const uint32_t user = context_.own.user_id();
  const bool other_user = std::exchange(announced_user_, user) != user;
  if (!std::exchange(announce_pending_, false) && !other_user) return;
  context_.statistics.Count(&IpRequestStats::sendProxyToServer);
  context_.core.poster->PostToServerAuto(
      static_cast<int32_t>(user), kAnnouncementServers,
      BuildAnnouncement(user, context_.own.user_info().natType, relay_), 0);
}

void RelayRegistration::OnClosing(zenmo::SocketAddress sender) {
  std::lock_guard hold(mutex_);
  if (sender.ip != relay_.ip) return;
  connected_ = false;
  TakeCandidate();
}

void RelayRegistration::OnKeepAliveAnswer(zenmo::SocketAddress sender, uint32_t relay_id) {
  std::lock_guard hold(mutex_);
  if (sender.ip == relay_.ip && relay_id == relay_id_) MarkAlive();
}

void RelayRegistration::ObtainCandidates() {
  if (failed_obtains_ >= kMostFailedObtains) {
    if (!IsLongerAgo(last_obtain_, context_.times.obtain_pause)) return;
    failed_obtains_ = 0;
  }
  context_.statistics.EnterState(RelayStatistics::kObtaining);
  last_obtain_ = base::TimeTicks::Now();

  const std::vector<uint8_t> answer = RequestCandidates();
  context_.statistics.Count(&IpRequestStats::ipRequest);
  if (answer.empty()) {
    CORE_LOG(INFO) << "obtain client proxy failed!";
  } else {
    context_.statistics.Count(&IpRequestStats::ipRequestSuccess);
    CORE_LOG(INFO) << "obtain client proxy successed! length: " << answer.size();
  }
  const auto candidates = ParseCandidates(answer);
  if (!candidates || !AddCandidates(*candidates)) ++failed_obtains_;
}

// From the first server directly, else as a command with all its attempts. Empty when
// neither is answered.
std::vector<uint8_t> RelayRegistration::RequestCandidates() {
  const CoreParts& core = context_.core;
  const uint32_t user = context_.own.user_id();
  const auto filter_id = static_cast<int32_t>(user);
  const std::vector<uint8_t> request = BuildCandidateRequest(context_.own.client_version(), user);
  std::vector<uint8_t> answer(kLargestAnswer);
  int32_t length = 0;

  const auto servers = core.planner->GetServersForCommand(filter_id, kCandidateCommand);
  if (!servers.empty()) {
    length = kLargestAnswer;
    core.udp->SendAndWait({zenmo::StringToSockAddr(servers[0].host), servers[0].udpPort},
                          core.serials->Next(), request, answer.data(), &length);
  }
  if (length <= 0) {
    length = kLargestAnswer;
    const zenmo::NetworkError result = core.sender->SendCommandAndWait(
        filter_id, kCandidateCommand, request, answer.data(), &length, kCandidateCommandMs);
    if (result != zenmo::NetworkError::kOk) return {};
  }
  answer.resize(length);
  return answer;
}

bool RelayRegistration::AddCandidates(const std::vector<zenmo::SocketAddress>& candidates) {
  std::lock_guard hold(mutex_);
  for (const zenmo::SocketAddress& candidate : candidates) {
    if (candidate.ip == 0) {
      context_.statistics.Count(&IpRequestStats::ipAddressInvalid);
    } else if (candidates_.size() < kMostCandidates) {
      candidates_.push_back(candidate);
    }
  }
  context_.statistics.LeaveObtaining();
  return !candidates_.empty();
}

}  // namespace zenmo_network::detail
