// One module of an outside Winamp DSP library. The library stays loaded for as
// long as the wrapper lives.
#pragma once

#include <atomic>
#include <memory>

#include "dsp/include/winamp_dsp_interface.h"
#include "platform/base/native_library.h"
#include "platform/win32/types.h"

namespace dsp {

// Whatever the module throws ends here. Its host sees to it that Initialise and
// ModifySamples never run at once.
class WinampDSPModuleWrapper {
 public:
  WinampDSPModuleWrapper(std::shared_ptr<base::ScopedNativeLibrary> library,
                         WinampDSPModule* module);
  WinampDSPModuleWrapper(const WinampDSPModuleWrapper&) = delete;
  WinampDSPModuleWrapper& operator=(const WinampDSPModuleWrapper&) = delete;
  // Quits the module if it was initialised.
  ~WinampDSPModuleWrapper();

  bool is_initialised() const { return initialised_; }

  // False the second time.
  bool Initialise();
  // The module's window for its settings. False before it is initialised.
  bool Configure(HWND parent);
  // The frames that the module made. -1 when it throws; from then on the samples
  // pass it unchanged.
  int ModifySamples(void* samples, int frames, int bits, int channels, int rate);

 private:
  const std::shared_ptr<base::ScopedNativeLibrary> library_;
  WinampDSPModule* const module_;
  std::atomic<bool> initialised_{false};
  bool failed_ = false;
};

}  // namespace dsp
