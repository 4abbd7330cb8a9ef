// The log that the installer keeps in an INI file.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/file_path.h"

namespace setupaid {

// The lines of [SetupLog], joined by "|", each with its first blank as "_". At most 8190
// characters.
std::wstring JoinSetupLog(const base::FilePath& file);
// The same for a URL. At most 8191 characters.
std::wstring EncodeSetupLog(const base::FilePath& file);

// Keeps the last 51 lines of a section that has 100 or more. False for an empty path or
// name, and when the file can't be written.
bool TrimIniSection(const base::FilePath& file, std::wstring_view section);

}  // namespace setupaid
