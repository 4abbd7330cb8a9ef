// Songs and voices for tests of pitch and mix, and what is heard in them.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstring>
#include <span>
#include <string>
#include <vector>

#include "common/unknown.h"
#include "playcore/formats/testing/wave_files.h"
#include "playcore/include/mix_stream.h"

namespace test {

template <class Sample>
std::string PcmBytes(const std::vector<Sample>& samples) {
  return {reinterpret_cast<const char*>(samples.data()), samples.size() * sizeof(Sample)};
}

template <class Sample = int16_t>
std::vector<Sample> SamplesOf(const std::string& pcm) {
  std::vector<Sample> samples(pcm.size() / sizeof(Sample));
  std::copy_n(pcm.data(), samples.size() * sizeof(Sample), reinterpret_cast<char*>(samples.data()));
  return samples;
}

// With a header of 44 bytes.
inline std::string PlainWave(int rate, int channels, int bits, const std::string& pcm) {
  return Riff(Chunk("fmt ", BytesOf(PcmFormat(channels, rate, bits)).substr(0, 16)) +
              Chunk("data", pcm));
}

// 16-bit stereo at 48,000 Hz, as the recorder writes it.
inline std::string ConstantWave(int seconds, int16_t value) {
  return PlainWave(48000, 2, 16, PcmBytes(std::vector<int16_t>(seconds * 96000, value)));
}

// Of the one tone in the first channel, in Hz. It is the median of the periods, so
// fades and dropouts don't count. 0 without a tone.
template <class Sample>
double FrequencyOf(std::span<const Sample> samples, int rate, int channels = 2) {
  std::vector<double> periods;
  double last = -1;
  for (size_t frame = 1; frame < samples.size() / channels; ++frame) {
    const double before = samples[(frame - 1) * channels], now = samples[frame * channels];
    if (before >= 0 || now < 0) continue;
    const double crossing = frame - now / (now - before);
    if (last >= 0) periods.push_back(crossing - last);
    last = crossing;
  }
  std::ranges::sort(periods);
  return periods.empty() ? 0 : rate / periods[periods.size() / 2];
}

// A mixer as a host may write one, with no more than the player asks for.
struct HostMixer : zenmo::Implements<IMixStream> {
  HostMixer(scoped_refptr<ISourceStream> voice, int64_t start)
      : voice(std::move(voice)), start(start) {}

  bool GetVoiceStream(ISourceStream** out) override {
    return (*out = scoped_refptr<ISourceStream>(voice).Detach()) != nullptr;
  }
  int64_t GetVoiceStart() override { return start; }
  int GetVoiceVolume() override { return voice_volume; }
  int GetMusicVolume() override { return music_volume; }

  bool SetVoiceOffset(int) override { return false; }
  bool SetVoiceVolume(int) override { return false; }
  bool SetMusicVolume(int) override { return false; }
  int64_t GetVoiceEnd() override { return 0; }
  void SetPitch(int) override {}
  int GetPitch() override { return 0; }
  bool MixStreamToFile(ISourceStream*, IUnknown*, IMixStreamEvents*) override { return false; }
  bool CancelMix() override { return false; }
  bool SetOutputPath(const wchar_t*) override { return false; }

  const scoped_refptr<ISourceStream> voice;
  std::atomic<int64_t> start;
  std::atomic<int> voice_volume{100};
  std::atomic<int> music_volume{100};
};

// Each value of the left channel with the number of frames for which it stays.
using Runs = std::vector<std::pair<int, int>>;
inline Runs RunsOf(const std::vector<int16_t>& stereo) {
  Runs runs;
  for (size_t i = 0; i < stereo.size(); i += 2) {
    if (runs.empty() || runs.back().first != stereo[i]) runs.push_back({stereo[i], 0});
    ++runs.back().second;
  }
  return runs;
}

}  // namespace test
