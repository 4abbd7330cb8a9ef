// What a host does with the effects library, for its tests.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <string>
#include <vector>

#include "dsp/include/dsp_manager.h"
#include "platform/base/native_library.h"

// Where the effect libraries for tests lie.
inline std::wstring EffectPath(const std::wstring& name) {
  return base::OwnModuleFolder().Append(L"effects").Append(name).value();
}

// What the player does: sends a block through in place.
template <class Sample>
std::vector<Sample> Play(IExternalDSPSet* set, std::vector<Sample> samples, int channels = 2,
                         int rate = 44100) {
  int size = -1;
  EXPECT_TRUE(set->Process(samples.data(), static_cast<int>(samples.size() * sizeof(Sample)),
                           samples.data(), &size, rate, channels, 8 * sizeof(Sample), 0));
  samples.resize(size / sizeof(Sample));
  return samples;
}

// 0, 1, 2, ...
inline std::vector<int16_t> Ramp(int samples) {
  std::vector<int16_t> ramp(samples);
  for (int i = 0; i < samples; ++i) ramp[i] = static_cast<int16_t>(i);
  return ramp;
}

// Expects that the process may end with an effect that `load` has put into the chain and nobody
// lets go of, and that there is no sound without it then.
inline void ExpectToEndWith(IExternalDSPSet* chain, const std::function<void()>& load) {
  static IExternalDSPSet* player;
  player = chain;
  const auto end = [&] {
    std::atexit([] {  // runs when the effect has gone
      if (Play(player, Ramp(512)) != std::vector<int16_t>(512)) std::_Exit(1);
    });
    load();
    Play(player, Ramp(512));
    std::exit(0);
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

// A plug-in of the host's own, active from the start.
class OwnPlugin : public DSPPlugin {
 public:
  using Work = std::function<int(void* data, int frames)>;

  OwnPlugin(ZDSPType type, Work work) : type_(type), work_(std::move(work)) { Enable(true); }

  bool Config(HWND) override { return false; }
  const wchar_t* GetName() override { return L"Own"; }
  const wchar_t* GetDllPath() override { return L""; }
  ZDSPType GetDspType() const override { return type_; }

  int flushes = 0;

 protected:
  void flush() override { ++flushes; }
  bool load() override { return true; }
  bool unLoad() override { return true; }
  int process(void* data, int, int frames, int, int) override { return work_(data, frames); }

 private:
  const ZDSPType type_;
  const Work work_;
};
