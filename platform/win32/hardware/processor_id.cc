#include "platform/win32/hardware/processor_id.h"

#include <cpuid.h>
#include <sched.h>

#include "platform/base/strings.h"

std::optional<std::string> GetProcessorId() {
  cpu_set_t allowed;
  if (sched_getaffinity(0, sizeof(allowed), &allowed) != 0 || CPU_COUNT(&allowed) == 0) {
    return std::nullopt;
  }
  int lowest = 0;
  while (!CPU_ISSET(lowest, &allowed)) ++lowest;
  cpu_set_t only_lowest;
  CPU_ZERO(&only_lowest);
  CPU_SET(lowest, &only_lowest);

  unsigned eax = 0, ebx = 0, ecx = 0, edx = 0;
  sched_setaffinity(0, sizeof(only_lowest), &only_lowest);
  __get_cpuid(1, &eax, &ebx, &ecx, &edx);
  sched_setaffinity(0, sizeof(allowed), &allowed);
  return base::StringPrintf("%08X-%08X-%08X-%08X", eax, ebx, ecx, edx);
}
