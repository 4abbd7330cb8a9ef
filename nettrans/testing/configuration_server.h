// The configuration service on 127.0.0.1. It knows only the default scramble table, and
// shares no code for it with the network core.
#pragma once

#include <mutex>
#include <optional>
#include <string>

#include "nettrans/testing/servers_file.h"
#include "tests/support/servers/scripted_server.h"

namespace nettrans_testing {

struct ListsReply {
  ServiceLists services = {};
  std::string url_host_map = {};  // JSON; empty for none
  uint32_t status = 1;
  uint32_t isp = 0;
  uint32_t area = 0;
  uint32_t time = 0;
  std::optional<std::string> garbage = {};  // is sent in place of all that

  // The body that answers this request.
  std::string For(const std::string& request_body) const;
};

// Lists that let the updates follow each other after so many seconds.
ServiceLists WithInterval(uint32_t seconds, ServiceLists services = {});

// The value in the body of a request, as it was sent.
std::string ParameterOf(const std::string& request_body, const std::string& name);

// From any thread.
class ConfigurationServer {
 public:
  explicit ConfigurationServer(ListsReply reply = {}) : reply_(std::move(reply)) {}

  // For the requests from now on.
  void Publish(ListsReply reply);

  // As CONFIGURATION_HOST names it, and as the lists do.
  std::string host() const { return "127.0.0.1:" + std::to_string(server_.port()); }
  zenmo_network::ServerItemInfo item() const { return {"127.0.0.1", "", 0, server_.port(), 0}; }

  std::vector<test::HttpRequest> WaitForRequests(size_t count) {
    return server_.WaitForRequests(count);
  }

 private:
  test::ScriptedServer::Then Answer(const test::HttpRequest& request, test::TcpConnection& client);

  std::mutex mutex_;
  ListsReply reply_;
  test::ScriptedServer server_{
      [this](const auto& request, auto& client) { return Answer(request, client); }};
};

}  // namespace nettrans_testing
