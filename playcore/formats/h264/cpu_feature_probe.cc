/*
 * Asks the processor through CPUID and translates the answers into FFmpeg's flags. DetectCpu takes
 * the query as a function, so it works on made-up answers too; GetInstance runs it once on the
 * real processor and keeps the result for the whole process.
 */
#include "playcore/formats/h264/cpu_feature_probe.h"

extern "C" {
#include <libavutil/cpu.h>
}
#if defined(__x86_64__) || defined(__i386__)
#include <cpuid.h>
#endif

#include <string_view>

namespace playcore {
namespace {

enum Register { kEax, kEbx, kEcx, kEdx };
constexpr uint32_t kExtendedLeaves = 0x80000000;

std::array<uint32_t, 4> AskProcessor([[maybe_unused]] uint32_t leaf) {
  // Stays zero without CPUID; a highest leaf of 0 then gives no features.
  std::array<uint32_t, 4> answer{};
#if defined(__x86_64__) || defined(__i386__)
  __cpuid(leaf, answer[kEax], answer[kEbx], answer[kEcx], answer[kEdx]);
#endif
  return answer;
}

}  // namespace

const CpuFeatureProbe* CpuFeatureProbe::GetInstance() {
  static const CpuFeatureProbe probe = DetectCpu(&AskProcessor);
  return &probe;
}

CpuFeatureProbe CpuFeatureProbe::DetectCpu(const Cpuid& cpuid) {
  CpuFeatureProbe probe;
  const auto note = [&probe](uint32_t bits, int bit, int32_t feature) {
    if (bits >> bit & 1) probe.features |= feature;
  };
  const auto first = cpuid(0);
  // Each register holds four letters of the name, and EDX comes before ECX.
  const uint32_t text[] = {first[kEbx], first[kEdx], first[kEcx]};
  const std::string_view name(reinterpret_cast<const char*>(text), sizeof(text));
  probe.vendor = name == "AuthenticAMD" ? kAmd : name == "GenuineIntel" ? kIntel : kOther;

  if (first[kEax] >= 1) {
    const auto standard = cpuid(1);
    note(standard[kEdx], 23, AV_CPU_FLAG_MMX);
    note(standard[kEdx], 25, AV_CPU_FLAG_SSE);
    note(standard[kEdx], 26, AV_CPU_FLAG_SSE2);
    note(standard[kEcx], 0, AV_CPU_FLAG_SSE3);
    if (probe.vendor == kIntel) note(standard[kEcx], 9, AV_CPU_FLAG_SSSE3);
  }
  // The first extended leaf tells the highest one, so the next is asked for only where it exists.
  if (probe.vendor == kAmd && cpuid(kExtendedLeaves)[kEax] > kExtendedLeaves) {
    const auto extended = cpuid(kExtendedLeaves + 1);
    note(extended[kEdx], 22, AV_CPU_FLAG_MMXEXT);
    note(extended[kEdx], 31, AV_CPU_FLAG_3DNOW);
  }
  return probe;
}

}  // namespace playcore
