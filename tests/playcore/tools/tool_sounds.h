// The sounds that the tests of the side jobs share.
#pragma once

#include <cmath>
#include <cstring>
#include <numbers>
#include <string>
#include <vector>

#include "playcore/formats/dsd/testing/dsd_files.h"
#include "tests/playcore/sound_files.h"

// A function of the built player core, by its name.
#define PLAYCORE(function) test::PlayCore().Get<decltype(function)>(#function)

namespace test {

constexpr int kRate = 44100;
constexpr int64_t kSecond = 10'000'000;

template <class T = int16_t>
std::vector<T> SamplesOf(const std::string& pcm) {
  std::vector<T> samples(pcm.size() / sizeof(T));
  std::copy_n(pcm.data(), samples.size() * sizeof(T), reinterpret_cast<char*>(samples.data()));
  return samples;
}

// Stereo at 44,100 Hz, in the format that the name and ffmpeg's options ask for.
inline std::string StereoFile(const std::string& name, const std::vector<int16_t>& samples,
                              const std::string& options = "") {
  const std::string raw =
      WriteFile("stereo.raw", {reinterpret_cast<const char*>(samples.data()), samples.size() * 2});
  return MakeMedia(name, "-f s16le -ar 44100 -ac 2 -i " + raw + " " + options);
}

// Ten seconds of a sine of 2,756.25 Hz, a 16th of the rate, with amplitude 16,000.
inline std::string ToneFile(const std::string& name, const std::string& options = "") {
  std::vector<int16_t> samples(2 * 10 * kRate);
  for (size_t i = 0; i < samples.size(); ++i) {
    samples[i] =
        static_cast<int16_t>(std::lrint(16000 * std::sin(i / 2 % 16 * std::numbers::pi / 8)));
  }
  return StereoFile(name, samples, options);
}

// One second of it in a file that doesn't tell its length.
inline std::string ToneOfUnknownDuration() {
  std::string file = ReadFile(ToneFile("live.m4a", "-t 1 -c:a alac"));
  for (const char* box : {"mvhd", "mdhd"}) file.replace(file.rfind(box) + 20, 4, 4, '\0');
  return WriteFile("live.m4a", file);
}

// The same in every run.
inline std::vector<int16_t> Noise(size_t count) {
  std::vector<int16_t> samples(count);
  uint32_t z = 1;
  for (int16_t& sample : samples)
    sample = static_cast<int16_t>((z = z * 1664525 + 1013904223) >> 16);
  return samples;
}

inline std::string DsfFile(double seconds) {
  using namespace playcore;
  return WriteFile("tone.dsf",
                   MakeDsf(Modulate(Tone(1000, 0.25), std::llround(seconds * 2822400))));
}

}  // namespace test
