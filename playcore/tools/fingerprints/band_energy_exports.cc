/*
 * Exports the band energy hashes as plain functions around a handle. A caller first asks for the
 * room without an output buffer, then calls again with one, and that call mixes the samples down,
 * lowers their rate and hashes them. The analyser lives on between calls, so another recording
 * needs InitPhpAFprinter first.
 */
#include <algorithm>
#include <numeric>

#include "platform/base/native_library.h"
#include "playcore/include/fingerprints.h"
#include "playcore/tools/fingerprints/band_energy_analyzer.h"
#include "playcore/tools/fingerprints/transpose_rate.h"

struct PhpAFprinter : playcore::BandEnergyAnalyzer {};

namespace {

constexpr int kShortestSeconds = 3;

// With two seconds to spare.
uint32_t RoomFor(float seconds, double hashes_per_second) {
  return static_cast<uint32_t>((seconds + 2) * hashes_per_second);
}

// Over the start of the same samples.
std::span<const int16_t> MixDown(int16_t* pcm, int frames, int channels) {
  // Writing at i never passes the frame read at i * channels, so the caller's buffer can be its
  // own target; its samples are lost.
  for (int i = 0; channels > 1 && i < frames; ++i) {
    const int16_t* frame = pcm + i * channels;
    pcm[i] = static_cast<int16_t>(std::accumulate(frame, frame + channels, int64_t{0}) / channels);
  }
  return std::span(pcm, frames);
}

}  // namespace

ZENMO_EXPORT PhpAFprinter* CreatePhpAFprinter() { return new PhpAFprinter; }

ZENMO_EXPORT void InitPhpAFprinter(PhpAFprinter* handle) {
  if (handle) handle->Reset();
}

ZENMO_EXPORT bool CalPhpAFprints(PhpAFprinter* handle, int16_t* pcm, int count, int channels,
                                 int sample_rate, uint32_t* out, uint32_t* hash_count) {
  if (!handle || !hash_count || channels <= 0 || count % channels != 0) return false;
  const int frames = count / channels;
  // In whole seconds: at 44,100 Hz, 132,299 frames give 2 and are refused.
  if (sample_rate < PhpAFprinter::kSampleRate || frames / sample_rate < kShortestSeconds) {
    return false;
  }
  const float seconds = static_cast<float>(count) / static_cast<float>(channels * sample_rate);
  if (!out) {
    *hash_count = RoomFor(seconds, 86.125);
    return true;
  }
  // The rate is just below the 86.125 of the answer above, so a buffer of that size passes: for 10
  // seconds 1,032 against 1,033.
  if (!pcm || RoomFor(seconds, 86) > *hash_count) return false;

  const std::vector<uint32_t> hashes = handle->Process(playcore::TransposeRate(
      MixDown(pcm, frames, channels), sample_rate, PhpAFprinter::kSampleRate));
  *hash_count = std::min(*hash_count, static_cast<uint32_t>(hashes.size()));
  std::copy_n(hashes.begin(), *hash_count, out);
  return true;
}

ZENMO_EXPORT void DestroyPhpAFprinter(PhpAFprinter* handle) { delete handle; }
