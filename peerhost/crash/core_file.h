// A dump, as the ELF core file that gdb opens.
#pragma once

#include "peerhost/crash/dump_ranges.h"
#include "platform/base/file_path.h"

namespace crash {

// Takes the place of an older file, and only the user may read it. False, with no file left,
// when the process can't be looked at or the dump can't be written whole.
bool WriteCoreFile(const CrashedProcess& process, DumpType type, const base::FilePath& path);

}  // namespace crash
