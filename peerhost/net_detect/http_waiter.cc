#include "peerhost/net_detect/http_waiter.h"

#include <condition_variable>
#include <mutex>
#include <utility>

#include "common/request_options.h"

namespace zenmo::net_detect {
namespace {

using zenmo_network::HttpCompletion;

constexpr int32_t kPlainBody = 1;
constexpr int32_t kDefaultTimeout = -1;

}  // namespace

// The mutex is never held while the core is called: some completions run under the core's lock.
struct HttpWaiter::Shared {
  std::mutex mutex;
  std::condition_variable changed;
  bool stopped = false;
};

HttpWaiter::HttpWaiter(scoped_refptr<INetwork> network)
    : network_(std::move(network)), shared_(std::make_shared<Shared>()) {}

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

void HttpWaiter::Stop() {
  std::lock_guard hold(shared_->mutex);
  shared_->stopped = true;
  shared_->changed.notify_all();
}

bool HttpWaiter::stopped() const {
  std::lock_guard hold(shared_->mutex);
  return shared_->stopped;
}

std::optional<HttpResult> HttpWaiter::StartAndWait(Body body, const StartRequest& start) {
  if (stopped()) return std::nullopt;
  const auto record = std::make_shared<std::optional<HttpResult>>();
  const auto complete = [shared = shared_, record, body](NetworkError error, int32_t status,
                                                         const uint8_t* data, int32_t length) {
    HttpResult result{static_cast<int32_t>(error), status};
    if (body == kKeepBody && data && length > 0) result.body.assign(data, data + length);
    std::lock_guard hold(shared->mutex);
    *record = std::move(result);
    shared->changed.notify_all();
  };
  const NetworkError refusal = network_ ? start(complete) : NetworkError::kNotRunning;
  if (refusal != NetworkError::kOk) complete(refusal, 0, nullptr, 0);

  std::unique_lock hold(shared_->mutex);
  shared_->changed.wait(hold, [&] { return shared_->stopped || record->has_value(); });
  if (shared_->stopped) return std::nullopt;
  return std::move(*record);
}

}  // namespace zenmo::net_detect
