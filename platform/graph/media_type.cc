/*
 * Checks the length of a wave format block before handing it out, and compares types with
 * wildcards.
 */
#include "platform/graph/media_type.h"

const WAVEFORMATEX* MediaType::WaveFormat() const {
  const auto* wave = Format<WAVEFORMATEX>();
  if (format_type != FORMAT_WaveFormatEx || !wave) return nullptr;
  // Plain PCM has no extension, whatever the field says.
  if (wave->wFormatTag == WAVE_FORMAT_PCM) return wave;
  // The subtraction can't wrap: Format has returned null for a block shorter than the structure.
  return format.size() - sizeof(WAVEFORMATEX) >= wave->cbSize ? wave : nullptr;
}

bool MediaType::Matches(const MediaType& wanted) const {
  auto fits = [](const GUID& own, const GUID& wanted) {
    return wanted == GUID_NULL || wanted == own;
  };
  // Only `wanted` may hold wildcards; an own GUID_NULL doesn't match a definite GUID.
  return fits(major_type, wanted.major_type) && fits(subtype, wanted.subtype) &&
         fits(format_type, wanted.format_type) &&
         (wanted.format_type == GUID_NULL || wanted.format.empty() || wanted.format == format);
}
