// What the installer asks about a file before it replaces or trusts it.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/files.h"

namespace setupaid {

// (major * 10 + minor) * 100 + third: 8205 for 8.2.5. 0 for a file without a version.
int GetFileVersionNumber(const base::FilePath& path);
// At most 127 characters; empty for a file without a version.
std::wstring GetFileVersionText(const base::FilePath& path);

// Opens an existing file with O_WRONLY or O_RDWR. No descriptor while anybody has it open,
// loaded or running, and others' opens wait while it is held. Where the system gives no
// lease, as on another user's file, the open alone decides.
base::ScopedFD OpenWithoutSharing(const base::FilePath& path, int access);
bool CanWriteExclusively(const base::FilePath& path);

// The file that a link leads to, for those who replace it.
base::FilePath BehindLinks(const base::FilePath& path);

// `crc` is zlib's CRC-32 in decimal. False for an empty file.
bool FileCrcMatches(const base::FilePath& path, std::wstring_view crc);

}  // namespace setupaid
