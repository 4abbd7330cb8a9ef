/*
 * Works out once which of the song's channels each speaker of the device plays and how loudly,
 * then mixes buffers by that table. The constructor enters the channels through Place, and
 * BalanceParts scales the gains once the table is complete. A mask that doesn't fit the channel
 * count gives way to the plain order of InOrder. Apply picks the sample type for Mix, or hands the
 * caller's buffer back when the table changes nothing. The mixed sound lies in one buffer that the
 * next call overwrites.
 */
#include "platform/sound/alsa/speaker_mix.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <memory>
#include <numbers>

#include "platform/sound/sample_values.h"

namespace sound {
namespace {

// Where the speakers of a channel mask are heard, in the order of its bits: the first place that
// the device has. Without a subwoofer the bass is left out.
const std::vector<std::vector<unsigned>> kPlaces[] = {
    {{SND_CHMAP_FL}},
    {{SND_CHMAP_FR}},
    {{SND_CHMAP_FC}, {SND_CHMAP_FL, SND_CHMAP_FR}},
    {{SND_CHMAP_LFE}},
    {{SND_CHMAP_RL}, {SND_CHMAP_SL}, {SND_CHMAP_FL}},
    {{SND_CHMAP_RR}, {SND_CHMAP_SR}, {SND_CHMAP_FR}},
    {{SND_CHMAP_FLC}, {SND_CHMAP_FL}},
    {{SND_CHMAP_FRC}, {SND_CHMAP_FR}},
    {{SND_CHMAP_RC}, {SND_CHMAP_RL, SND_CHMAP_RR}, {SND_CHMAP_FL, SND_CHMAP_FR}},
    {{SND_CHMAP_SL}, {SND_CHMAP_RL}, {SND_CHMAP_FL}},
    {{SND_CHMAP_SR}, {SND_CHMAP_RR}, {SND_CHMAP_FR}},
};

// Not the order of WAVE files: with six channels the rear pair comes before the centre, so the
// centre of a 5.1 song, its channel 2, belongs at index 4.
constexpr unsigned kUsualOrder[] = {SND_CHMAP_FL, SND_CHMAP_FR,  SND_CHMAP_RL, SND_CHMAP_RR,
                                    SND_CHMAP_FC, SND_CHMAP_LFE, SND_CHMAP_SL, SND_CHMAP_SR};

}  // namespace

std::vector<unsigned> SpeakersOf(snd_pcm_t* pcm, int channels) {
  const std::unique_ptr<snd_pcm_chmap_t, decltype(&free)> map(snd_pcm_get_chmap(pcm), &free);
  // Unknown, absent and mono positions have the lowest numbers, so a first position above them
  // means that the map names real speakers.
  if (map && map->pos[0] > SND_CHMAP_MONO) return {map->pos, map->pos + map->channels};
  std::vector<unsigned> usual(std::begin(kUsualOrder), std::end(kUsualOrder));
  // Two channels keep just the front pair. Beyond eight, the rest become unknown, which no place
  // in kPlaces matches, so they stay silent.
  usual.resize(channels, SND_CHMAP_UNKNOWN);
  return usual;
}

SpeakerMix::SpeakerMix(const std::vector<unsigned>& device, int channels, DWORD mask,
                       snd_pcm_format_t format)
    : channels_(channels), format_(format), speakers_(device.size()) {
  if (channels <= 2) mask = 0;
  int channel = 0;
  for (size_t speaker = 0; speaker < std::size(kPlaces); ++speaker) {
    // The song's channels follow the mask's bits from the lowest: with 0x107, channels 0 to 3 go
    // to bits 0, 1, 2 and 8.
    if (mask >> speaker & 1) Place(channel++, speaker, device);
  }
  BalanceParts();
  const Speakers in_order = InOrder(device.size(), channels);
  // The whole table is replaced, since a mask with too many bits has placed channels that the
  // song's frames don't have.
  if (std::popcount(mask) != channels) speakers_ = in_order;
  // The sizes must match too: a song of three channels on two speakers is in order, but its frames
  // are wider than the device's.
  changes_nothing_ = speakers_ == in_order && device.size() == static_cast<size_t>(channels);
}

SpeakerMix::Speakers SpeakerMix::InOrder(size_t device_channels, int channels) {
  Speakers speakers(device_channels);
  for (int i = 0; i < std::min(channels, static_cast<int>(device_channels)); ++i) {
    speakers[i] = {{i}};
  }
  return speakers;
}

void SpeakerMix::Place(int channel, size_t speaker, const std::vector<unsigned>& device) {
  for (const std::vector<unsigned>& place : kPlaces[speaker]) {
    std::vector<size_t> found;
    for (const unsigned position : place) {
      const auto at = std::ranges::find(device, position);
      if (at != device.end()) found.push_back(at - device.begin());
    }
    // A place counts only when the device has all its speakers. A centre without a speaker of its
    // own thus goes to front left and right together; a channel with no complete place is dropped.
    if (found.size() < place.size()) continue;
    for (const size_t at : found) speakers_[at].push_back({channel});
    return;
  }
}

// What joins a speaker's own channel is 3 dB quieter. All are so much quieter that the loudest
// moment fits.
void SpeakerMix::BalanceParts() {
  // Starting at 1 keeps quiet tables from being made louder.
  double loudest = 1;
  for (std::vector<Part>& parts : speakers_) {
    double sum = 0;
    for (Part& part : parts) {
      if (part != parts[0]) part.gain = std::numbers::sqrt2 / 2;
      sum += part.gain;
    }
    loudest = std::max(loudest, sum);
  }
  // One divisor for all speakers keeps their balance. For 5.1 on stereo, the left has 1 + 0.707 +
  // 0.707 = 2.414, so its gains become 0.414, 0.293 and 0.293.
  for (std::vector<Part>& parts : speakers_) {
    for (Part& part : parts) part.gain /= loudest;
  }
}

bool SpeakerMix::is_exact() const {
  // The gains need no check: where no speaker has two parts, BalanceParts divides by 1.
  return std::ranges::all_of(speakers_, [](const auto& parts) { return parts.size() <= 1; });
}

template <class Sample>
void SpeakerMix::Mix(const void* frames, int count) {
  // The buffer only grows, so steady playback soon stops allocating.
  mixed_.resize(std::max(mixed_.size(), speakers_.size() * count * sizeof(Sample)));
  const auto* frame = static_cast<const Sample*>(frames);
  auto* mixed = reinterpret_cast<Sample*>(mixed_.data());
  Sample silence;
  // Silence isn't zero in each format: unsigned 8-bit samples rest at 0x80.
  snd_pcm_format_set_silence(format_, &silence, 1);
  for (; count > 0; --count, frame += channels_) {
    for (const std::vector<Part>& parts : speakers_) {
      if (parts.empty()) {
        *mixed++ = silence;
        continue;
      }
      double sum = 0;
      for (const Part& part : parts) sum += ValueOf(frame[part.channel]) * part.gain;
      SetValue(sum, mixed++);
    }
  }
}

const void* SpeakerMix::Apply(const void* frames, int count) {
  if (changes_nothing_) return frames;
  // Floats are as wide as 32-bit integers, so the width alone couldn't tell them apart.
  if (format_ == SND_PCM_FORMAT_FLOAT_LE) {
    Mix<float>(frames, count);
  } else {
    switch (snd_pcm_format_physical_width(format_)) {
      case 8: Mix<BYTE>(frames, count); break;
      case 16: Mix<int16_t>(frames, count); break;
      case 24: Mix<Packed24>(frames, count); break;
      default: Mix<int32_t>(frames, count);
    }
  }
  return mixed_.data();
}

}  // namespace sound
