// What the processor tells about itself.
#pragma once

#include <optional>
#include <string>

// EAX, EBX, ECX and EDX of CPUID leaf 1: "000306A9-00100800-7F9AE3BF-BFEBFBFF". EBX holds
// the number of the core, so the calling thread moves to its lowest processor for a moment.
// None when the system doesn't tell which that is.
std::optional<std::string> GetProcessorId();
