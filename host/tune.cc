#include "tune.h"

#include <sys/mman.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <string>

#include "platform/sound/wav_header.h"

namespace {

constexpr int kSampleRate = 44100;

struct Note {
  int semitones;  // above 440 Hz
  double seconds;
};
constexpr Note kNotes[] = {{3, .25}, {7, .25}, {10, .25}, {15, .5}, {10, .25}, {15, 1.2}};

// One sample for both sides.
void AppendSample(double value, std::string* pcm) {
  auto sample = static_cast<int16_t>(value * 32767);
  for (int side = 0; side < 2; ++side) {
    pcm->append(reinterpret_cast<const char*>(&sample), sizeof(sample));
  }
}

std::string MakeSamples() {
  std::string pcm;
  for (const Note& note : kNotes) {
    double frequency = 440 * std::exp2(note.semitones / 12.0);
    int length = static_cast<int>(note.seconds * kSampleRate);
    for (int i = 0; i < length; ++i) {
      double time = static_cast<double>(i) / kSampleRate;
      double phase = 2 * std::numbers::pi * frequency * time;
      double loudness = std::min(time * 200, 1.0) * std::exp(-4 * time);
      AppendSample(0.4 * loudness * (std::sin(phase) + 0.3 * std::sin(2 * phase)), &pcm);
    }
  }
  return pcm;
}

std::string WaveHeader(uint32_t pcm_size) {
  constexpr uint32_t kFrameSize = 4;
  const sound::WavHeader header{.riff_size = 36 + pcm_size,
                                .channels = 2,
                                .sample_rate = kSampleRate,
                                .bytes_per_second = kSampleRate * kFrameSize,
                                .block_align = kFrameSize,
                                .bits = 16,
                                .data_size = pcm_size};
  return std::string(reinterpret_cast<const char*>(&header), sizeof(header));
}

}  // namespace

base::ScopedFD MakeTune(int times) {
  base::ScopedFD file(memfd_create("tune", MFD_CLOEXEC));
  const std::string once = MakeSamples();
  std::string pcm;
  for (; times > 0; --times) pcm += once;
  const std::string wave = WaveHeader(static_cast<uint32_t>(pcm.size())) + pcm;
  if (!base::WriteFully(file.get(), wave.data(), wave.size())) file.reset();
  return file;
}
