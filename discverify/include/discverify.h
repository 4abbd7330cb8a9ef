// Whether sound has the full bandwidth of a CD, or was cut off by a lossy encoder.
#pragma once

// `samples` are one channel, with full scale at 1.0. True when their content reaches
// 20,000 Hz. False also for a null pointer, for less than three seconds or 1,024 samples,
// and for a rate outside 1 to 1,536,000 Hz.
//
// It keeps no state: many threads may call it at once.
extern "C" bool Discverify(const float* samples, int count, int sample_rate);
