// What a host learns about the sound of an opened medium.
#pragma once

#include <cstdint>

enum SampleKind : int32_t {
  kIntegerSamples = 0,
  kFloatSamples = 1,
  kDsdSamples = 2,
};

struct PlayInfo {
  int32_t bits_per_sample;
  int32_t channels;
  int32_t sample_rate;   // Hz
  int32_t bit_rate;      // bits a second
  int64_t duration;      // 100 ns
  int32_t sample_kind;   // SampleKind
  char format_name[20];  // of the container, with its terminator
};
static_assert(sizeof(PlayInfo) == 48);
