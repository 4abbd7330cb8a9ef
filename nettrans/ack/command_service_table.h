// Which service of the server lists takes which command.
#pragma once

#include <cstdint>

namespace zenmo_network::detail {

inline constexpr int32_t kLastCommand = 180;

// 0 for a command that no service takes, and for ids that are none.
int32_t ServiceOfCommand(int32_t command_id);

}  // namespace zenmo_network::detail
