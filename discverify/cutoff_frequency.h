// The frequency above which sound has no real content.
#pragma once

#include "discverify/mean_spectrum.h"

namespace discverify {

// In Hz. 0 for silence, and for input that Discverify refuses.
int EstimateCutoffFrequency(const float* samples, int count, int sample_rate);

// The same as a bin, for a rate that Discverify takes.
int FindCutoffBin(const MeanSpectrum& spectrum, int sample_rate);

}  // namespace discverify
