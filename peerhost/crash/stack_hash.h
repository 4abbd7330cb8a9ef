// The hash by which equal crashes are recognised.
#pragma once

#include "peerhost/crash/crashed_process.h"

namespace crash {

// 32 hexadecimal digits: the MD5 of the frames' offsets in their modules and, once more, that
// of the fault. So it is the same wherever the modules were loaded. None when no frame lies
// in a module.
std::optional<std::string> HashFaultingStack(const CrashedProcess& process);

}  // namespace crash
