// Writes the cached server lists that the network core finds when it starts.
#pragma once

#include <string>

#include "nettrans/ack/server_lists.h"
#include "platform/base/file_path.h"

namespace nettrans_testing {

using zenmo_network::detail::ServerGroup;
using zenmo_network::detail::ServiceLists;

// servers.bin in the folder, which is made when it is missing, under the keys in
// force. Throws when it can't be written.
void WriteServersFile(const base::FilePath& folder, const ServiceLists& services);
// With any text in place of the lists, and another key.
void WriteServersFile(const base::FilePath& folder, const std::string& text,
                      const std::string& key = "OrbitLanterns#57");

// Lists of one service with these groups.
ServiceLists OneService(int32_t service, std::vector<ServerGroup> groups);

}  // namespace nettrans_testing
