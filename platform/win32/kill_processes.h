// Ends what is left of earlier runs of a program.
#pragma once

#include "platform/base/file_path.h"

// Kills this user's processes whose program file is that very path, also where an update has
// replaced the file since. The path is absolute and free of links. It doesn't wait for them.
void KillProcesses(const base::FilePath& program);
