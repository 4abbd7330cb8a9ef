// The machine's disks, as every user may see them.
#pragma once

#include <optional>
#include <string>

#include "platform/base/file_path.h"

// The serial that a drive reports, trimmed. Drives are the entries of `sysfs`/block that
// have a device and aren't removable, counted from 0 in the order of their names. None
// when there is no such drive, or it reports nothing.
std::optional<std::string> QueryDiskSerial(size_t drive,
                                           const base::FilePath& sysfs = base::FilePath(L"/sys"));
