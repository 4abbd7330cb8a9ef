// Entries of the desktop's menu, in "applications" of the user's data folder.
//
// Both are false for a file that doesn't exist, a path without a folder, and when the
// entry can't be written or removed.
#pragma once

#include "platform/base/file_path.h"

namespace setupaid {

// A ".desktop" file is copied; any other file becomes the program of a new entry.
bool PinToStartMenu(const base::FilePath& path);
bool UnpinFromStartMenu(const base::FilePath& path);

}  // namespace setupaid
