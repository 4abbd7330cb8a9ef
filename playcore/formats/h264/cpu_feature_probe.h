// What the processor can do, in the flags of libavcodec.
#pragma once

#include <array>
#include <cstdint>
#include <functional>

namespace playcore {

// Any thread may read it.
struct CpuFeatureProbe {
  enum Vendor { kAmd, kIntel, kOther };
  // EAX, EBX, ECX and EDX for a leaf.
  using Cpuid = std::function<std::array<uint32_t, 4>(uint32_t leaf)>;

  // Of this machine; without CPUID it has no features.
  static const CpuFeatureProbe* GetInstance();
  static CpuFeatureProbe DetectCpu(const Cpuid& cpuid);

  Vendor vendor = kOther;
  int32_t features = 0;
};

}  // namespace playcore
