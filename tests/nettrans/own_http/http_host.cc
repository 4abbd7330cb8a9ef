/*
 * Turns requests that report to a completion into calls that return an outcome. Fetch and
 * SendCommand hand the network a callback that fills a promise, then block on that promise in
 * Wait(); FetchAndWait goes through the network's own blocking call instead. A host takes its
 * proxy first, then starts, then waits for the lists, and is ready for requests after that. The
 * two functions at the end build the server lists that lead such a host to loopback ports.
 */
#include "tests/nettrans/own_http/http_host.h"

namespace nettrans_testing {

zenmo_network::HttpCompletion HttpCompleted::callback() {
  // The lambda shares ownership of the promise, so a completion that comes after Wait() has thrown
  // still has something to write to.
  return [promise = promise_](NetworkError result, int32_t status, const uint8_t* data,
                              int32_t length) {
    promise->set_value({static_cast<int>(result), status, std::string(data, data + length)});
  };
}

zenmo_network::CommandCompletion HttpCompleted::command_callback() {
  // Drops the serial and passes 0 as the status.
  return [done = callback()](uint64_t, NetworkError result, const uint8_t* data, int32_t length) {
    done(result, 0, data, length);
  };
}

HttpOutcome HttpCompleted::Wait() {
  // A promise gives out its future once, so Wait() can be called once per object.
  auto future = promise_->get_future();
  if (future.wait_for(std::chrono::seconds(90)) != std::future_status::ready) {
    throw std::runtime_error("the request didn't end");
  }
  return future.get();
}

HttpHost::HttpHost(const ServiceLists& services, const zenmo_network::TProxy& proxy)
    : NetworkHost("own_http", services) {
  // The proxy comes before Start(), so that the first fetch of the lists already goes through it.
  network->SetProxy(proxy);
  Start();
  WaitForFirstUpdate();
}

HttpOutcome HttpHost::Fetch(const std::string& url, const Request& request) {
  HttpCompleted completed;
  const NetworkError result = network->NonblockingHttpRequest(
      url, request.get, request.keep_alive, request.parameters, request.headers, request.body,
      request.upload ? &*request.upload : nullptr, request.timeout_ms, request.receiver.get(),
      request.session_id, completed.callback());
  // A refusal returns at once, without a wait for the completion.
  return result == NetworkError::kOk ? completed.Wait() : HttpOutcome{static_cast<int>(result)};
}

HttpOutcome HttpHost::FetchAndWait(const std::string& url, const Request& request) {
  HttpOutcome outcome;
  // Goes in as the room in the buffer and comes out as the length of the body, to which the second
  // resize cuts it.
  int32_t length = 2'000'000;
  outcome.body.resize(length);
  outcome.result = static_cast<int>(network->SendHttpRequest(
      url, request.get, &outcome.status, outcome.body.data(), &length, request.timeout_ms,
      request.upload ? &*request.upload : nullptr, request.parameters, request.headers,
      request.receiver.get(), request.body.data(), request.body.size(), request.session_id,
      request.keep_alive,
      [](void* changed, const std::string& to) { *static_cast<std::string*>(changed) = to; },
      &changed_url));
  outcome.body.resize(length);
  return outcome;
}

HttpOutcome HttpHost::SendCommand() {
  HttpCompleted completed;
  network->SendCommand(0, 3, network->NewSerialID(), kCommandPayload.data(), kCommandPayload.size(),
                       -1, completed.command_callback());
  return completed.Wait();
}

ServiceLists CommandServerAt(uint16_t udp_port, uint16_t http_port) {
  // Tests pass 0 for the transport that they offer no server for.
  return OneService(8, {{{"127.0.0.1", "", udp_port, http_port, 0}}});
}

ServiceLists ServersForHost(const std::vector<uint16_t>& ports) {
  constexpr int32_t kService = zenmo_network::detail::kDomainPriorityService;
  // The empty service comes first, so that the loop has an entry to add to. Each port becomes a
  // plan of its own, and the plans stay in the order of the ports.
  ServiceLists lists = OneService(kService, {});
  for (uint16_t port : ports) {
    lists[kService].domainPlans["127.0.0.9"].push_back({{"127.0.0.1", "127.0.0.9", 0, port, 0}});
  }
  return lists;
}

}  // namespace nettrans_testing
