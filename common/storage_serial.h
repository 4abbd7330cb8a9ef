// Steps from the serial that a disk reports to the texts by which servers know a machine.
#pragma once

#include <string>
#include <string_view>

namespace zenmo {

inline constexpr std::string_view kSerialSpace = " \t\n";

// Pairs of hexadecimal digits that spell printable bytes become these: "57442D41" is "WD-A".
// Other text stays when it is printable, and else becomes empty.
std::string DecodeHexSerial(std::string_view reported, bool (*is_printable)(char));

// The two bytes of each word change places. A last single byte stays.
std::string SwapPairs(std::string bytes);

}  // namespace zenmo
