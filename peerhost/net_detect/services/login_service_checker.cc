#include "peerhost/net_detect/services/login_service_checker.h"

#include <cstdint>
#include <optional>
#include <utility>

#include "peerhost/core/server_command.h"
#include "platform/base/settings.h"
#include "platform/base/strings.h"

namespace zenmo::net_detect {
namespace {

constexpr uint32_t kFirstTestUser = 11236512;
constexpr uint32_t kTestUsers = 8;
constexpr int32_t kUdpTimeoutMs = 5000;  // the core sends it again after 3 s
constexpr int32_t kNoBodyError = -1;

std::vector<LoginTestAccount> BuildAccounts(uint32_t own_user_id) {
  const std::string digest =
      base::GetSetting("LOGIN_TEST_DIGEST", "9e4f1a7c03d85b62f0a9c41e7b3d6058");
  std::vector<LoginTestAccount> accounts = {{own_user_id}};
  for (uint32_t i = 0; i < kTestUsers; ++i) accounts.push_back({kFirstTestUser + i, digest});
  return accounts;
}

}  // namespace

LoginServiceChecker::LoginServiceChecker(const zenmo_network::NetDetectServiceConfig& config,
                                         INetwork* network, HttpWaiter* http,
                                         ServiceResultCallback on_result)
    : config_(config),
      network_(network),
      http_(http),
      on_result_(std::move(on_result)),
      hardware_(ReadHardwareDigest()),
      accounts_(BuildAccounts(network->GetUserID())) {}

void LoginServiceChecker::RunHttpLogins() {
  for (const LoginTestAccount& account : accounts_) {
    if (http_->stop().stop_requested()) return;
    const std::optional<std::string> body = BuildHttpRequest(config_, network_, hardware_, account);
    const std::optional<HttpResult> result =
        body ? http_->Post(config_.http_login_url, *body) : HttpResult{kNoBodyError};
    if (result) Report(account, "HTTP", HttpErrorText(*result));
  }
}

void LoginServiceChecker::RunUdpLogins() {
  for (const LoginTestAccount& account : accounts_) {
    const auto answer = transfer::SendCommandAndWait(
        *network_, static_cast<int32_t>(account.user_id), kLoginCommand,
        BuildUdpRequest(network_, hardware_, account), kUdpTimeoutMs, http_->stop());
    if (http_->stop().stop_requested()) return;
    Report(account, "UDP", answer ? "" : "udp请求超时");
  }
}

void LoginServiceChecker::Report(const LoginTestAccount& account, const char* transport,
                                 const std::string& error) const {
  const auto user = static_cast<int32_t>(account.user_id);
  ReportServiceResult(on_result_, base::StringPrintf("用户%d登录(%s)", user, transport), error);
}

}  // namespace zenmo::net_detect
