#include "peerhost/net_detect/http_waiter.h"

#include "common/request_options.h"
#include "peerhost/core/awaited.h"

namespace zenmo::net_detect {
namespace {

using zenmo_network::HttpCompletion;

constexpr int32_t kPlainBody = 1;
constexpr int32_t kDefaultTimeout = -1;

}  // namespace

std::optional<HttpResult> HttpWaiter::Get(const std::string& url, Body body) {
  return StartAndWait(body, [&](HttpCompletion done) {
    return network_->NonblockingCUrlGet(url, kPlainBody, {}, std::move(done));
  });
}

std::optional<HttpResult> HttpWaiter::Post(const std::string& url, const std::string& data) {
  return StartAndWait(kDropBody, [&](HttpCompletion done) {
    return network_->NonblockingCUrlPostData(
        url, {}, data.data(), static_cast<int32_t>(data.size()), kPlainBody, std::move(done));
  });
}

std::optional<HttpResult> HttpWaiter::Download(const std::string& url) {
  return StartAndWait(kDropBody, [&](HttpCompletion done) {
    const auto discard = Make<RequestOptions>();
    return network_->NonblockingHttpRequest(url, /*get=*/true, /*keep_alive=*/false, {}, {}, {},
                                            nullptr, kDefaultTimeout, discard.get(), 0,
                                            std::move(done));
  });
}

std::optional<HttpResult> HttpWaiter::StartAndWait(Body body, const StartRequest& start) {
  if (stop_.stop_requested()) return std::nullopt;
  const transfer::Awaited<HttpResult> answer;
  const auto complete = [answer, body](NetworkError error, int32_t status, const uint8_t* data,
                                       int32_t length) {
    HttpResult result{static_cast<int32_t>(error), status};
    if (body == kKeepBody && data && length > 0) result.body.assign(data, data + length);
    answer.Deliver(std::move(result));
  };
  const NetworkError refusal = network_ ? start(complete) : NetworkError::kNotRunning;
  if (refusal != NetworkError::kOk) complete(refusal, 0, nullptr, 0);
  return answer.Wait(stop_);
}

}  // namespace zenmo::net_detect
