/*
 * Changes the channel count or the sample width of a block. RemapChannels moves samples as plain
 * bytes, so integer and float of one width are treated alike, while ConvertPcmBuffer leaves real
 * conversions to the shared PCM code and copies equal formats itself.
 */
#include "playcore/common/samples/pcm_blocks.h"

#include <algorithm>
#include <cstring>

#include "common/pcm_conversion.h"

namespace playcore {
namespace {

bool IsConvertible(int bits, bool is_float) {
  return is_float ? bits == 32 : zenmo::IsSupportedSampleBits(bits);
}

}  // namespace

bool RemapChannels(int frames, void* destination, int destination_channels, const void* source,
                   int source_channels, int bits) {
  if (!zenmo::IsSupportedSampleBits(bits) || destination_channels < 1 || source_channels < 1)
    return false;
  const size_t width = bits / 8;
  const size_t in_frame = width * source_channels;
  const size_t out_frame = width * destination_channels;
  const bool doubles_mono = source_channels == 1 && destination_channels > 1;
  auto* in = static_cast<const uint8_t*>(source);
  auto* out = static_cast<uint8_t*>(destination);
  // Only wider output frames have gaps to fill. Stereo to three channels at 16 bits copies 4 of 6
  // bytes and leaves 2 as silence, which is 128 in unsigned 8-bit samples. A negative count must
  // not get here, as it would become a huge size.
  if (out_frame > in_frame && frames > 0) std::memset(out, bits == 8 ? 128 : 0, frames * out_frame);
  for (; frames > 0; --frames, in += in_frame, out += out_frame) {
    std::memcpy(out, in, std::min(in_frame, out_frame));
    if (doubles_mono) std::memcpy(out + width, in, width);
  }
  return true;
}

int ConvertPcmBuffer(const void* source, int bytes, int source_bits, bool source_float,
                     GrowingBuffer<uint8_t>* destination, int destination_bits,
                     bool destination_float) {
  if (!source || !destination || bytes <= 0 || source_bits < 8 || destination_bits < 8) return -1;
  // The check above keeps this divisor from being 0. A partial sample at the end is dropped: 7
  // bytes at 16 bits are 3 samples.
  const int count = bytes / (source_bits / 8);
  const int64_t size = int64_t{count} * (destination_bits / 8);
  if (size > INT32_MAX) return -1;
  // A copy needs no knowledge of the samples, so it also works for widths that can't be converted,
  // such as 64-bit floats.
  if (source_bits == destination_bits && source_float == destination_float) {
    std::copy_n(static_cast<const uint8_t*>(source), size, destination->Reserve(size));
  } else if (IsConvertible(source_bits, source_float) &&
             IsConvertible(destination_bits, destination_float)) {
    zenmo::ConvertPcmSamples(source, count, source_bits, source_float, destination->Reserve(size),
                             destination_bits, destination_float);
  } else {
    return -1;
  }
  return static_cast<int>(size);
}

}  // namespace playcore
