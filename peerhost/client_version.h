// The version under which servers, the network core and crash reports know the service.
#pragma once

#include <cstdint>

inline constexpr int32_t kClientVersion = 1010;
