#include "nettrans/neighbourhood/probes/routes.h"

#include <net/route.h>
#include <netinet/in.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

// /proc/net/route, but of the calling thread's namespace, like the adapters.
constexpr char kRoutingTable[] = "/proc/thread-self/net/route";

struct Row {
  uint32_t destination = 0;
  uint32_t mask = 0;
  uint32_t metric = 0;
  Route route;
};

// None for the heading, and for a route that leads nowhere.
std::optional<Row> ParseRow(const std::string& line, const AdapterList& adapters) {
  Row row;
  std::string name;
  uint32_t flags = 0;
  std::string skipped;
  std::istringstream fields(line);
  fields >> name >> std::hex >> row.destination >> row.route.next_hop >> flags >> skipped >>
      skipped >> std::dec >> row.metric >> std::hex >> row.mask;
  if (!fields || !(flags & RTF_UP) || (flags & RTF_REJECT)) return std::nullopt;

  const auto adapter = std::ranges::find(adapters, name, &NetworkAdapter::name);
  if (adapter == adapters.end() || !adapter->is_connected()) return std::nullopt;
  row.route.interface_index = adapter->index;
  return row;
}

bool IsAddress(uint32_t ip) { return ip != INADDR_ANY && ip != INADDR_BROADCAST; }

}  // namespace

std::optional<Route> FindRoute(uint32_t ip) {
  std::ostringstream table;
  table << std::ifstream(kRoutingTable).rdbuf();
  return FindRoute(ip, table.str(), AdapterList::Load());
}

std::optional<Route> FindRoute(uint32_t ip, const std::string& table, const AdapterList& adapters) {
  std::vector<Row> rows;
  for (const std::string& line : base::SplitString(table, '\n')) {
    if (const std::optional<Row> row = ParseRow(line, adapters)) rows.push_back(*row);
  }
  std::ranges::stable_sort(rows, {}, [](const Row& row) { return ntohl(row.destination); });

  const Row* best_default = nullptr;
  for (const Row& row : rows) {
    if (IsAddress(ip) && IsAddress(row.destination) && row.destination == (ip & row.mask)) {
      return row.route;
    }
    const bool is_default = row.destination == 0 && row.mask == 0;
    if (is_default && (!best_default || row.metric < best_default->metric)) best_default = &row;
  }
  if (!best_default) return std::nullopt;
  return best_default->route;
}

bool NetworkAliveProbe::Check() {
  const uint32_t target = target_;
  return alive_ = (target != 0 && FindRoute(target)) || AdapterList::Load().IsNetworkAlive();
}

}  // namespace zenmo_network::detail
