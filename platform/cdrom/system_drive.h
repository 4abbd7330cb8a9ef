// The drive behind a device or a file of this machine. A cue sheet with a BIN file of the
// same name beside it is an audio CD, any other plain file a disc of data sectors.
#pragma once

#include <memory>

#include "platform/base/file_path.h"
#include "platform/cdrom/drive.h"

namespace cdrom {

// A block device or a plain file.
bool CanBeDrive(const base::FilePath& path);

// Null when it can't be opened for reading.
std::unique_ptr<Drive> OpenSystemDrive(const base::FilePath& path);

}  // namespace cdrom
