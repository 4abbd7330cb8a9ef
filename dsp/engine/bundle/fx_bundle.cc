/*
 * Checks and keeps what the caller hands in, and runs sound through an effect chain that lives in
 * the caller's memory. GetMemoryTable and Create share one constructor, which first measures
 * without memory and later lays out for real. The setters only store and raise settings_pending_;
 * the next valid Process applies the settings before it touches a sample, so the getters may
 * return what isn't in effect yet. A setter that fails changes nothing.
 */
#include "dsp/engine/bundle/fx_bundle.h"

#include <algorithm>
#include <new>
#include <span>

namespace dsp {
namespace {

constexpr int kMaxBands = 32;

template <class T>
bool Within(T value, int low, int high) {
  return value >= low && value <= high;
}

bool IsValid(const BundleInstanceParams& params) {
  bool managed = params.buffer_mode == BundleInstanceParams::kManaged;
  return Within(params.buffer_mode, 0, 1) && Within(params.max_block, 16, managed ? 8191 : 4096) &&
         params.max_equaliser_bands <= kMaxBands && Within(params.spectrum_capable, 0, 1);
}

bool IsValid(const BundleConfig& c, int max_bands) {
  return Within(c.operating_mode, 0, 1) && Within(c.rate_index, 0, kBundleRates.size() - 1) &&
         Within(c.source_format, 0, 2) && Within(c.speaker_type, 0, 1) &&
         Within(c.virtualiser_mode, 0, 1) && c.virtualiser_type == 0 &&
         Within(c.virtualiser_reverb_level, 0, 100) &&
         Within(c.virtualiser_effect_level, 0, 32767) && Within(c.equaliser_mode, 0, 1) &&
         Within(c.band_count, 0, max_bands) && Within(c.bass_mode, 0, 1) &&
         Within(c.bass_effect_level, 0, 15) && Within(c.bass_centre_index, 0, 3) &&
         Within(c.bass_high_pass, 0, 1) && Within(c.volume, -96, 0) && Within(c.balance, -96, 96) &&
         Within(c.spectrum_mode, 0, 1) && Within(c.spectrum_decay, 0, 2);
}

bool IsValid(const EqBand& band) {
  return Within(band.gain, -15, 15) && Within(band.frequency, 20, 24000) &&
         Within(band.q, 25, 1200);
}

// Rounds down to a multiple of 16: 1000 gives 992, and 8191 is cut to 8128. Valid params have at
// least 16, so a block is never 0 and the loop in Process advances.
int BlockOf(const BundleInstanceParams& params) { return std::min(params.max_block & -16, 8128); }

// Works backwards, so that both may be the same.
void ExpandMono(const int16_t* input, int16_t* output, int frames) {
  for (int i = frames - 1; i >= 0; --i) output[2 * i] = output[2 * i + 1] = input[i];
}

}  // namespace

FxBundle::Sound::Sound(BundleMemory& memory, const BundleInstanceParams& params)
    : chain(memory, params, BlockOf(params)) {
  if (params.buffer_mode == BundleInstanceParams::kManaged) buffer.emplace(memory, BlockOf(params));
}

// sound_memory_ copies the position reached after both band tables, so that Clear can lay the
// sound out again behind them.
FxBundle::FxBundle(BundleMemory& memory, const BundleInstanceParams& params,
                   const BundleMemoryTable& table)
    : table_(table),
      params_(params),
      bands_(memory.persistent.Take<EqBand>(params.max_equaliser_bands)),
      shown_bands_(memory.persistent.Take<EqBand>(params.max_equaliser_bands)),
      sound_memory_(memory),
      sound_(memory, params) {}

BundleResult FxBundle::GetMemoryTable(const BundleInstanceParams& params,
                                      BundleMemoryTable* table) {
  if (!table) return BundleResult::kNullPointer;
  if (!IsValid(params)) return BundleResult::kOutOfRange;
  *table = {};
  // Without bases each Take counts bytes and gives null, so `measured` can be built but must not
  // process anything.
  BundleMemory memory;
  // Create takes this part first as well, and the two must stay alike for the sizes to be right.
  memory.instance.Take<std::byte>(sizeof(FxBundle));
  FxBundle measured(memory, params, *table);
  table->regions[0].size = memory.instance.size();
  table->regions[1].size = memory.persistent.size();
  table->regions[2].size = memory.coefficients.size();
  table->regions[3].size = memory.scratch.size();
  return BundleResult::kOk;
}

// `params` must be those that the table was sized for, since they alone decide how the parts are
// laid out.
BundleResult FxBundle::Create(const BundleMemoryTable& table, const BundleInstanceParams& params,
                              FxBundle** bundle) {
  if (!bundle) return BundleResult::kNullPointer;
  for (const auto& region : table.regions) {
    if (region.size && !region.base) return BundleResult::kNullPointer;
  }
  if (!IsValid(params)) return BundleResult::kOutOfRange;
  BundleMemory memory(table);
  void* place = memory.instance.Take<std::byte>(sizeof(FxBundle));
  *bundle = new (place) FxBundle(memory, params, table);
  return BundleResult::kOk;
}

BundleResult FxBundle::SetConfig(const BundleConfig& config) {
  if (config.band_count > 0 && !config.bands) return BundleResult::kNullPointer;
  // Has to precede the span, because a negative count would turn into a huge size.
  if (!IsValid(config, params_.max_equaliser_bands)) return BundleResult::kOutOfRange;
  std::span bands(config.bands, config.band_count);
  if (!std::all_of(bands.begin(), bands.end(), [](const EqBand& b) { return IsValid(b); })) {
    return BundleResult::kOutOfRange;
  }
  config_ = config;
  // Points to the bundle's own copy, so the caller's array may go once this returns.
  config_.bands = bands_;
  std::copy(bands.begin(), bands.end(), bands_);
  settings_pending_ = true;
  return BundleResult::kOk;
}

// Hands out a second copy of the bands, which a later SetConfig leaves alone but the next
// GetConfig overwrites.
BundleConfig FxBundle::GetConfig() {
  BundleConfig config = config_;
  std::copy_n(bands_, config.band_count, shown_bands_);
  config.bands = shown_bands_;
  return config;
}

BundleResult FxBundle::SetHeadroom(const HeadroomParams& headroom) {
  if (headroom.count > 0 && !headroom.bands) return BundleResult::kNullPointer;
  headroom_.mode = headroom.mode;
  headroom_.count = std::min<int>(headroom.count, HeadroomParams::kMaxBands);
  std::copy_n(headroom.bands, headroom_.count, headroom_bands_.begin());
  settings_pending_ = true;
  return BundleResult::kOk;
}

HeadroomParams FxBundle::GetHeadroom() {
  shown_headroom_bands_ = headroom_bands_;
  HeadroomParams headroom = headroom_;
  headroom.bands = shown_headroom_bands_.data();
  return headroom;
}

void FxBundle::Clear() {
  // Takes from a copy, so that each clear begins at the same place; taking from sound_memory_
  // itself would move further on each time. Take initialises the parts again, which wipes the old
  // sound.
  BundleMemory memory = sound_memory_;
  sound_ = Sound(memory, params_);
  // The new chain holds default settings and needs the stored ones again.
  settings_pending_ = true;
}

void FxBundle::ApplySettings() {
  if (config_.source_format != sound_.chain.config().source_format) Clear();
  // Must follow Clear, which raises the flag itself.
  settings_pending_ = false;
  // Any mode but 1 gives an empty list, and that asks for no headroom.
  std::span headroom(headroom_.bands, headroom_.mode == 1 ? headroom_.count : 0);
  sound_.chain.Configure(config_, headroom);
}

BundleResult FxBundle::Process(const int16_t* input, int16_t* output, int frames) {
  if (!input || !output) return BundleResult::kNullPointer;
  if (!sound_.buffer) {
    if (frames % 4 != 0) return BundleResult::kBadFrameCount;
    // Joined by or, the two lowest bits are 0 only if both addresses are multiples of 4.
    auto addresses = reinterpret_cast<uintptr_t>(input) | reinterpret_cast<uintptr_t>(output);
    if (addresses % 4 != 0) return BundleResult::kUnaligned;
  }
  if (settings_pending_) ApplySettings();

  if (sound_.chain.config().source_format == BundleConfig::kMono) {
    // Even for mono, `output` needs room for two samples per frame.
    ExpandMono(input, output, frames);
    input = output;
  }
  if (sound_.buffer) {
    sound_.buffer->Run(input, output, frames, [this](int16_t* samples, int count) {
      sound_.chain.Process(samples, count);
    });
    return BundleResult::kOk;
  }
  if (input != output && frames > 0) std::copy_n(input, 2 * frames, output);
  // Cuts the call into what the scratch block holds: with blocks of 256, 1000 frames run as 256,
  // 256, 256 and 232.
  for (int done = 0, block = BlockOf(params_); done < frames; done += block) {
    sound_.chain.Process(output + 2 * done, std::min(block, frames - done));
  }
  return BundleResult::kOk;
}

}  // namespace dsp
