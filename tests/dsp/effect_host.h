// What a host does with the effects library, for its tests.
#pragma once

#include <gtest/gtest.h>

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
