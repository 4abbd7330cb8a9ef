// Brings a stream's samples into the format of a device.
#pragma once

#include <cstdint>

#include "playcore/common/growing_buffer.h"

namespace playcore {

class SampleConvert {
 public:
  enum Format : uint8_t { kNone = 0, kPcm8, kPcm16, kPcm24, kPcm32, kFloat };

  // kNone for a width that has none.
  static Format FormatOf(int bits, bool is_float);

  explicit SampleConvert(Format format) : format_(format) {}

  int BytesPerSample() const;
  // The converted samples and their number. They are valid until the next
  // call. Null when there is nothing to convert or no way to do it.
  const void* Convert(const void* source, int bytes, int source_bits, bool source_float,
                      int* samples);

 private:
  const Format format_;
  GrowingBuffer<char> converted_;
};

}  // namespace playcore
