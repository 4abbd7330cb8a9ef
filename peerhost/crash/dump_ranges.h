// Which memory goes into a dump.
#pragma once

#include "peerhost/crash/crashed_process.h"

namespace crash {

enum class DumpType {
  // The top of each stack, and what gdb needs to find the modules. It is uploaded, so it
  // holds neither the heap nor the environment.
  kNormal = 0,
  // Also all other memory that can be read, unless the process has marked it "don't dump".
  kFullMemory = 2,
};

// In the order of their addresses, and apart from each other.
std::vector<AddressRange> ChooseDumpRanges(const CrashedProcess& process, DumpType type);

}  // namespace crash
