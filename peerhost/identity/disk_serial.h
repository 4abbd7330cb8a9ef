// Two readings of the serial that a disk reports. Some disks report it as hexadecimal
// digits. Servers know machines by these very texts, so their oddities stay.
#pragma once

#include <string>
#include <string_view>

// Groups of four hexadecimal digits, each a word with its low byte first, without zeros
// and blanks: "57442D41" is "DWA-". Empty for any other text.
std::wstring DecodeSerialKindA(std::string_view reported);

// Pairs of hexadecimal digits that spell printable bytes: "57442D41" is "WD-A". Other
// text stays, when it is printable.
std::wstring DecodeSerialKindB(std::string_view reported);
