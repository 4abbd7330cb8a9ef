/*
 * Converts blocks of samples into one format chosen at construction, in a buffer that is used
 * again for the next block.
 */
#include "playcore/audio/output/sample_convert.h"

#include "common/pcm_conversion.h"

namespace playcore {

SampleConvert::Format SampleConvert::FormatOf(int bits, bool is_float) {
  if (!zenmo::IsSupportedSampleBits(bits)) return kNone;
  // The integer formats are numbered by their bytes: 24 / 8 is 3, kPcm24. BytesPerSample relies on
  // this as well.
  return is_float ? kFloat : static_cast<Format>(bits / 8);
}

int SampleConvert::BytesPerSample() const {
  return format_ == kFloat ? 4 : format_ == kNone ? 1 : format_;
}

const void* SampleConvert::Convert(const void* source, int bytes, int source_bits,
                                   bool source_float, int* samples) {
  // `samples` is left untouched in this case.
  if (format_ == kNone || !source || bytes <= 0 || !zenmo::IsSupportedSampleBits(source_bits)) {
    return nullptr;
  }
  *samples = bytes / (source_bits / 8);
  char* converted = converted_.Reserve(*samples * BytesPerSample());
  zenmo::ConvertPcmSamples(source, *samples, source_bits, source_float, converted,
                           8 * BytesPerSample(), format_ == kFloat);
  return converted;
}

}  // namespace playcore
