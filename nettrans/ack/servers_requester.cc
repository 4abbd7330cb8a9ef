#include "nettrans/ack/servers_requester.h"

#include <algorithm>
#include <random>

#include "nettrans/ack/servers.h"
#include "nettrans/common/core_log.h"
#include "nettrans/common/network_defaults.h"
#include "platform/base/numbers.h"
#include "platform/base/settings.h"

namespace zenmo_network::detail {
namespace {

using zenmo::NetworkError;

constexpr base::TimeDelta kFirstRetryInNewNetwork = base::TimeDelta::FromSeconds(1);

std::string UrlOf(const ServerItemInfo& server) {
  return "http://" + server.host + (server.httpPort ? ':' + std::to_string(server.httpPort) : "");
}

}  // namespace

ServersRequester::ServersRequester(Servers* servers, uint32_t client_version,
                                   const std::string& machine_id)
    : servers_(servers),
      cache_(servers),
      client_{client_version, machine_id, base::GetSetting("APP_SECRET", ""),
              static_cast<uint32_t>(base::RandInt(0, 65535))},
      built_in_candidates_(ConfigurationServers()) {}

void ServersRequester::Start(PostFunction post) {
  if (thread_.IsRunning()) return;
  post_ = std::move(post);
  stopping_ = false;
  next_retry_ = retry_delay_;
  if (!thread_.Start()) return;
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    BuildUpdateRequest();
    DoStart(cache_.interval());
  });
}

void ServersRequester::UpdateSoon() {
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    retry_timer_.Stop();
    next_retry_ = kFirstRetryInNewNetwork;
    BuildUpdateRequest();
  });
}

void ServersRequester::Stop() {
  stopping_ = true;
  thread_.Stop();
  update_timer_.Stop();
  retry_timer_.Stop();
}

void ServersRequester::DoStart(int32_t seconds) {
  timer_interval_ = seconds;
  update_timer_.Start(FROM_HERE, base::TimeDelta::FromSeconds(seconds),
                      [this] { BuildUpdateRequest(); });
}

void ServersRequester::BuildUpdateRequest() {
  CORE_LOG(INFO) << "Try to Update ack data!";
  const KnownLists known = cache_.known();
  candidates_ = ListCandidates(known.services);
  if (candidates_.empty()) {
    CORE_LOG(WARNING) << "No configuration host is set: see CONFIGURATION_HOST";
  }
  request_body_ = BuildUpdateBody(client_, known, base::Time::Now().ToTimeT());
  SendRequesterJson();
}

std::deque<ServerItemInfo> ServersRequester::ListCandidates(const ServiceLists& services) const {
  std::deque<ServerItemInfo> candidates;
  if (!current_server_.host.empty()) candidates.push_back(current_server_);
  if (const auto listed = services.find(kConfigurationService); listed != services.end()) {
    for (const ServerGroup& group : listed->second.groups) {
      std::ranges::copy(group, std::back_inserter(candidates));
    }
  }
  std::vector<ServerItemInfo> built_in = built_in_candidates_;
  const auto fallbacks = std::ranges::find_if(built_in, IsFallbackServer);
  std::shuffle(fallbacks, built_in.end(), std::random_device());
  std::ranges::copy(built_in, std::back_inserter(candidates));
  return candidates;
}

void ServersRequester::SendRequesterJson() {
  while (!stopping_) {
    if (candidates_.empty()) return EndExhaustedCycle();
    const ServerItemInfo server = std::move(candidates_.front());
    candidates_.pop_front();
    CORE_LOG(INFO) << "Send update ack request!";
    const NetworkError result = post_(UrlOf(server), {{"Accept-Encoding", "gzip,deflate"}},
                                      request_body_, MakeCompletion(server));
    // While the network isn't running, the next candidate would fare no better.
    if (result == NetworkError::kOk || result == NetworkError::kNotRunning) return;
    CORE_LOG(INFO) << "Request update ack fail!";
  }
}

// It may outlive the requester: the runner refuses tasks once this run of the thread has ended.
HttpCompletion ServersRequester::MakeCompletion(const ServerItemInfo& server) {
  return [this, server, runner = thread_.task_runner()](NetworkError result, int32_t status,
                                                        const uint8_t* data, int32_t length) {
    const bool answered = result == NetworkError::kOk && status == 200;
    const auto body = std::make_shared<std::string>();
    if (answered && data && length > 0) body->assign(data, data + length);
    runner->PostTask(FROM_HERE, [this, server, answered, body] {
      OnSafeGetServersInfo(server, answered, std::move(*body));
    });
  };
}

void ServersRequester::OnSafeGetServersInfo(const ServerItemInfo& server, bool answered,
                                            std::string body) {
  if (stopping_) return;
  if (!answered) {
    CORE_LOG(INFO) << "Request update ack fail!";
    return SendRequesterJson();
  }
  current_server_ = server;
  if (OnUpdateResponse(std::move(body)) || cache_.is_loaded()) NotifyServers(UrlOf(server));
}

bool ServersRequester::OnUpdateResponse(std::string body) {
  CORE_LOG(INFO) << "Receive update ack response data!";
  const std::optional<UpdateReply> reply = ParseUpdateReply(std::move(body), client_.reply_offset);
  if (!reply) return false;
  servers_->SetServerTime(reply->time);
  if (!cache_.Apply(*reply)) return false;

  retry_timer_.Stop();
  if (const int32_t interval = cache_.interval(); interval != timer_interval_) DoStart(interval);
  return true;
}

void ServersRequester::EndExhaustedCycle() {
  if (cache_.is_loaded()) NotifyServers("");
  // A second one would begin a chain of its own, and an offline machine ask ever more often.
  if (retry_timer_.IsRunning()) return;
  retry_timer_.StartOnce(FROM_HERE, next_retry_, [this] { BuildUpdateRequest(); });
  next_retry_ = std::min(next_retry_ * 2, retry_delay_);
}

void ServersRequester::NotifyServers(const std::string& url) {
  servers_->OnListsUpdated(url, cache_.interval());
}

}  // namespace zenmo_network::detail
