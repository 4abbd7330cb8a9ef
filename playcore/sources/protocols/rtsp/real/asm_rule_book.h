// The rules by which a Real server offers a stream at several bandwidths:
//   #($Bandwidth < 67959),priority=9;#($Bandwidth >= 67959),priority=9;
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace playcore {

// The numbers of the rules that match, from 0 on. One without a condition always does; one whose
// parentheses nest deeper than 32 never.
std::vector<size_t> ParseAsmRuleBook(std::string_view book, int64_t bandwidth);

}  // namespace playcore
