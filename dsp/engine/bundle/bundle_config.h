// What callers of the fixed-point bundle hand in and get back.
#pragma once

#include <array>
#include <cstdint>

namespace dsp {

enum class BundleResult {
  kOk = 0,
  kUnaligned = 1,  // a buffer doesn't begin at a multiple of 4 bytes
  kNullPointer = 2,
  kOutOfRange = 3,
  kBadFrameCount = 4,  // unmanaged mode takes multiples of 4
};

// Sample rates go by their index in this list, here and in every stage.
inline constexpr std::array<int, 9> kBundleRates = {8000,  11025, 12000, 16000, 22050,
                                                    24000, 32000, 44100, 48000};

// Chosen once, when a bundle is created.
struct BundleInstanceParams {
  // Managed: calls of any length, 16 frames late. Unmanaged: no delay, and the
  // frame count is a multiple of 4.
  enum BufferMode : int32_t { kManaged, kUnmanaged };

  BufferMode buffer_mode = kManaged;
  uint16_t max_block = 1024;         // frames; 16 to 8191 managed, to 4096 unmanaged
  uint16_t max_equaliser_bands = 0;  // to 32
  int32_t spectrum_capable = 0;
};

struct EqBand {
  int16_t gain;        // dB, -15 to 15
  uint16_t frequency;  // Hz, 20 to 24000
  uint16_t q;          // times 100, 25 to 1200
};

// What runs, and how. Modes are 0 (off) or 1 (on).
struct BundleConfig {
  enum SourceFormat : int32_t { kStereo, kMonoInStereo, kMono };

  // As a treble level: no boost, and the virtualiser takes its second variant.
  static constexpr int32_t kSecondVariant = 32767;

  int32_t operating_mode = 0;  // 0 fades out all but volume, balance and DC removal
  int32_t rate_index = 0;
  int32_t source_format = kMono;
  int32_t speaker_type = 0;  // 0 or 1; changes nothing in the sound
  int32_t virtualiser_mode = 0;
  int32_t virtualiser_type = 0;            // only 0
  int32_t virtualiser_reverb_level = 100;  // percent
  int32_t virtualiser_effect_level = 0;    // to 32767
  int32_t equaliser_mode = 0;
  int32_t band_count = 0;
  const EqBand* bands = nullptr;
  int32_t bass_mode = 0;
  int32_t bass_effect_level = 0;  // dB, to 15
  int32_t bass_centre_index = 0;  // 55, 66, 78 or 90 Hz
  int32_t bass_high_pass = 0;     // 0 or 1; 1 raises the boost by 3 dB
  int16_t volume = 0;             // dB, -96 to 0
  int16_t balance = 0;            // dB, -96 (left only) to 96 (right only)
  int32_t treble_mode = 0;
  int32_t treble_level = 0;  // dB, more than 15 counts as 15
  int32_t spectrum_mode = 0;
  int32_t spectrum_decay = 1;  // 0 (slow) to 2
};

// By how much the strongest band of the equaliser between two frequencies may
// exceed 0 dB before the master volume makes room for it.
struct HeadroomBand {
  uint16_t low, high;  // Hz
  int16_t offset;      // dB
};

struct HeadroomParams {
  static constexpr int kMaxBands = 5;

  int32_t mode = 1;
  const HeadroomBand* bands = nullptr;
  uint16_t count = 0;  // what exceeds kMaxBands is cut
};

}  // namespace dsp
