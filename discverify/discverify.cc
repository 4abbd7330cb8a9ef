/*
 * Turns the estimate into a verdict; refused input estimates as 0 and so gives false.
 */
#include "discverify/include/discverify.h"

#include "discverify/cutoff_frequency.h"
#include "platform/base/native_library.h"

ZENMO_EXPORT bool Discverify(const float* samples, int count, int sample_rate) {
  return discverify::EstimateCutoffFrequency(samples, count, sample_rate) >= 20'000;
}
