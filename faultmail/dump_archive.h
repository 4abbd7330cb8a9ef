// The zip archive in which a dump travels.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace faultmail {

// What the server takes.
inline constexpr int64_t kLargestArchive = 3 * 1024 * 1024;

// The bytes of an archive with one deflated entry, without a date, whose name is in code
// page 936. Empty when it can't be made, or is too large. Nothing stays on disk.
std::string MakeDumpArchive(std::wstring_view entry_name, std::string_view dump);

}  // namespace faultmail
