/*
 * Turns the stream's samples into those of one ASIO type and lowers their volume in place. PCM
 * passes through SampleConvert and has its bytes swapped for a big-endian type; one-bit audio
 * changes at most the order of bits in a byte.
 */
#include "playcore/audio/output/exclusive/asio_sample_convert.h"

#include <algorithm>

#include "playcore/common/reversed_bits.h"
#include "playcore/common/samples/sample_volume.h"

namespace playcore {
namespace {

bool IsFloat(ASIOSampleType type) { return type == ASIOSTFloat32LSB || type == ASIOSTFloat32MSB; }

// Relies on the numbering of the types: the big-endian ones lie together between these two.
bool IsBigEndian(ASIOSampleType type) { return type >= ASIOSTInt16MSB && type <= ASIOSTFloat32MSB; }

void SwapBytes(void* samples, int count, int size) {
  for (auto* at = static_cast<uint8_t*>(samples); count > 0; --count, at += size) {
    std::reverse(at, at + size);
  }
}

}  // namespace

ASIOSampleConvert::ASIOSampleConvert(ASIOSampleType type)
    : type_(type), pcm_(SampleConvert::FormatOf(8 * AsioSampleSize(type), IsFloat(type))) {}

const void* ASIOSampleConvert::Convert(const void* source, int bytes, int source_bits,
                                       bool source_float) {
  // This type has the bits of each byte in the opposite order, so 0x16 goes out as 0x68.
  if (type_ == ASIOSTDSDInt8LSB1) {
    const auto* first = static_cast<const uint8_t*>(source);
    std::transform(first, first + bytes, reordered_.Reserve(bytes),
                   [](uint8_t byte) { return kReversedBits[byte]; });
    return reordered_.get();
  }
  if (IsDsdType(type_)) return source;

  int samples = 0;
  const void* converted = pcm_.Convert(source, bytes, source_bits, source_float, &samples);
  if (!converted || !IsBigEndian(type_)) return converted;
  const int size = AsioSampleSize(type_);
  // The converted samples are const and may not be swapped where they lie.
  std::copy_n(static_cast<const uint8_t*>(converted), samples * size,
              reordered_.Reserve(samples * size));
  SwapBytes(reordered_.get(), samples, size);
  return reordered_.get();
}

void AttenuateAsioSamples(void* samples, int count, ASIOSampleType type, int attenuation) {
  if (attenuation >= 0 || IsDsdType(type)) return;
  const int size = AsioSampleSize(type);
  // ApplyAttenuation calculates in the machine's byte order, hence one swap before it and one
  // after.
  if (IsBigEndian(type)) SwapBytes(samples, count, size);
  ApplyAttenuation(samples, count, attenuation, 8 * size, IsFloat(type));
  if (IsBigEndian(type)) SwapBytes(samples, count, size);
}

}  // namespace playcore
