// Server lists as JSON: how they travel and how they are cached.
//
// What is malformed falls out alone wherever it can: a server from its group, a
// service from its list.
#pragma once

#include "nettrans/ack/server_lists.h"
#include "platform/base/values.h"

namespace zenmo_network::detail {

// Null counts as an empty array; false for any other type but an array. Adds the
// services to `lists`. `interval` is the duration of services without one, and
// takes over that of the configuration service.
bool ParseAckJsonData(const base::Value& data, ServiceLists* lists, uint32_t* interval);
// The same rule; text is read as the JSON that it holds.
bool ParseUrlHostMap(const base::Value& data, UrlHostMap* map);

base::Value ServiceListsToJson(const ServiceLists& lists);
base::Value UrlHostMapToJson(const UrlHostMap& map);

}  // namespace zenmo_network::detail
