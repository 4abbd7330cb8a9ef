// The way from a device that a test has added to its endpoint.
#pragma once

#include <algorithm>

#include "platform/sound/endpoints/endpoint.h"

namespace sound {

// The index of the endpoint that stands on this device, or -1.
inline int FindEndpoint(const PcmDevice* device) {
  const std::vector<Endpoint*> endpoints = GetEndpoints();
  const auto found = std::ranges::find(endpoints, device, &Endpoint::device);
  return found == endpoints.end() ? -1 : static_cast<int>(found - endpoints.begin());
}

}  // namespace sound
