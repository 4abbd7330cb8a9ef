// A host's side of a network diagnosis.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "nettrans/include/server_entry.h"
#include "tests/peerhost/requests/started_service.h"

namespace transfer {

// The members of CC 47 with all that is required, and these on top, by their paths below
// "net_detect_config".
std::string DetectRequest(int flags, const std::map<std::string, base::Value>& members = {});
base::ListValue UrlList(const std::vector<std::string>& urls);

struct Diagnosis {
  // In their order: "# heading", "- detail", and "DetectType/state" for a state.
  std::vector<std::string> lines;
  std::map<int, std::string> results;  // by "DetectType"
};

// All that comes up to the next end notice. Throws when none comes.
Diagnosis AwaitDiagnosis(TestHost* host);
Diagnosis Diagnose(TestHost* host, const std::string& request);

// These depend on the machine's adapters, so the service is asked. Not during a diagnosis.
char OwnNatType(TestHost* host);
uint32_t OwnPublicIp(TestHost* host);

// Server lists with one server for the command.
nettrans_testing::ServiceLists ServerOf(int32_t command,
                                        const zenmo_network::ServerItemInfo& server);

// The bytes of a number, the lowest first.
template <class T>
std::string Raw(T value) {
  return std::string(reinterpret_cast<const char*>(&value), sizeof(value));
}

}  // namespace transfer
