// Runs an outside Winamp DSP library as a plug-in of the chain.
//
// The host's threads call everything but `process`, which waits for the lock
// while modules come and go.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dsp/include/dsp_plugin.h"
#include "dsp/plugins/unload_at_exit.h"
#include "dsp/plugins/winamp_dsp_module_wrapper.h"
#include "platform/base/lock.h"

namespace dsp {

// Enabling loads the library and starts its first module; disabling unloads it.
class WinampDSPHost : public DSPPlugin {
 public:
  explicit WinampDSPHost(std::wstring path) : path_(std::move(path)) {}
  ~WinampDSPHost() override;

  // False when it is on already.
  bool Enable(bool active) override;
  // The first module's window. False while inactive.
  bool Config(HWND parent) override;
  // How the library calls itself, known once it has been loaded.
  const wchar_t* GetName() override;
  const wchar_t* GetDllPath() override { return path_.c_str(); }

 protected:
  bool load() override;
  bool unLoad() override;
  // A module that makes more frames than it got loses those that are too many.
  int process(void* data, int channels, int frames, int bits_per_sample, int sample_rate) override;

 private:
  std::shared_ptr<WinampDSPModuleWrapper> FirstModule();

  const std::wstring path_;
  base::Lock lock_;
  std::wstring name_;
  std::vector<std::shared_ptr<WinampDSPModuleWrapper>> modules_;  // while loaded
  std::vector<uint8_t> work_;
  UnloadAtExit at_exit_{lock_, [this] { modules_.clear(); }};
};

}  // namespace dsp
