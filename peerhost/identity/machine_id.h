// The id of this machine. It follows from the hardware alone, and is stored nowhere.
#pragma once

#include <string>

class HardwareInfo;

// 32 hexadecimal digits, the same for the life of the process. From any thread.
std::string MachineId();

// The MD5 of the texts of the processor, the first disk and the first adapter.
std::string MachineIdOf(HardwareInfo* hardware);
