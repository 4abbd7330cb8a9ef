// Samples in the types of ASIO drivers.
#pragma once

#include "platform/sound/asio/asio_driver.h"
#include "playcore/audio/output/sample_convert.h"

namespace playcore {

class ASIOSampleConvert {
 public:
  explicit ASIOSampleConvert(ASIOSampleType type);

  // Valid until the next call. A DSD type takes one-bit audio, the others PCM. Null when there
  // is no way to convert.
  const void* Convert(const void* source, int bytes, int source_bits, bool source_float);

 private:
  const ASIOSampleType type_;
  SampleConvert pcm_;
  GrowingBuffer<uint8_t> reordered_;
};

// As ApplyAttenuation. One-bit audio stays as it is.
void AttenuateAsioSamples(void* samples, int count, ASIOSampleType type, int attenuation);

}  // namespace playcore
