#include "nettrans/ack/command_service_table.h"

namespace zenmo_network::detail {
namespace {

// By command id; the number behind a line is that of its first command.
constexpr uint8_t kServices[kLastCommand] = {
    2,  2,  8,  1,  7,  9,  10, 12, 12, 29,  // 1
    11, 5,  27, 4,  12, 1,  3,  13, 14, 19,  // 11
    1,  4,  22, 1,  6,  24, 16, 1,  20, 20,  // 21
    1,  25, 1,  31, 23, 1,  1,  1,  1,  1,   // 31
    15, 13, 17, 18, 18, 18, 18, 19, 1,  1,   // 41
    1,  1,  1,  1,  1,  21, 21, 21, 21, 28,  // 51
    1,  1,  27, 27, 35, 1,  1,  1,  1,  22,  // 61
    20, 20, 20, 1,  26, 26, 30, 26, 1,  1,   // 71
    0,  2,  0,  0,  0,  0,  0,  0,  0,  32,  // 81
    28, 0,  33, 34, 37, 38, 0,  0,  0,  28,  // 91
    39, 40, 41, 6,  42, 0,  0,  0,  0,  0,   // 101
    0,  0,  0,  0,  0,  0,  0,  0,  0,  64,  // 111
    18, 43, 44, 6,  18, 20, 45, 38, 46, 28,  // 121
    47, 0,  48, 36, 20, 0,  49, 48, 50, 0,   // 131
    0,  0,  0,  0,  0,  0,  0,  0,  0,  0,   // 141
    0,  0,  0,  0,  0,  51, 52, 52, 53, 54,  // 151
    0,  55, 0,  0,  0,  0,  58, 54, 59, 60,  // 161
    60, 61, 62, 0,  0,  28, 0,  0,  0,  0,   // 171
};

}  // namespace

int32_t ServiceOfCommand(int32_t command_id) {
  return command_id < 1 || command_id > kLastCommand ? 0 : kServices[command_id - 1];
}

}  // namespace zenmo_network::detail
