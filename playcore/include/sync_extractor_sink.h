// Where a host takes decoded sound in a format of its choice.
#pragma once

#include "platform/win32/unknown.h"

struct ISyncExtractorSink : IUnknown {
  // Interleaved samples, valid during the call. False ends the delivery.
  virtual bool OnData(const void* pcm, int bytes, int sample_rate, int bits_per_sample,
                      int channels, bool is_float) = 0;

 protected:
  ~ISyncExtractorSink() = default;
};
