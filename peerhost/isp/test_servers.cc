#include "peerhost/isp/test_servers.h"

#include <algorithm>

#include "peerhost/isp/icmp.h"
#include "platform/base/logging.h"
#include "platform/base/settings.h"

namespace zenmo_network {
namespace {

std::vector<std::string> ReadSettings() {
  return {base::GetSetting("TEST_SERVER_A", ""), base::GetSetting("TEST_SERVER_B", "")};
}

}  // namespace

std::vector<std::string> GetTestServers() {
  std::vector<std::string> servers = ReadSettings();
  if (std::ranges::all_of(servers, &IsValidTarget)) return servers;
  LOG(WARNING) << "nothing is traced: TEST_SERVER_A and TEST_SERVER_B must be IPv4 addresses";
  return {};
}

bool IsAnyTestServerSet() { return !std::ranges::all_of(ReadSettings(), &std::string::empty); }

}  // namespace zenmo_network
