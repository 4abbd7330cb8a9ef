// What an installation may change: hosts, keys, limits.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace base {

// The environment variable ZENMO_<name>, else the line "<name>=..." of
// zenmo/settings.ini in the user's configuration folder, else the default. In
// the file, "#" and ";" begin a comment line.
std::string GetSetting(std::string_view name, std::string_view default_value);

// A setting of hexadecimal digits. Without it `bytes` stay as they are; also when it
// doesn't have their size, and then a line on standard error says so.
void GetHexSetting(std::string_view name, std::span<uint8_t> bytes);

}  // namespace base
