/*
 * Calls one outside module's functions, each through CallOutside, whose result tells whether the
 * call came through. Configure and the final Quit need an Initialise that succeeded, while
 * ModifySamples asks only that the last guarded Init or ModifySamples didn't fail.
 */
#include "dsp/plugins/winamp_dsp_module_wrapper.h"

#include <utility>

#include "dsp/plugins/outside_call.h"
#include "platform/shared/include/window.h"

namespace dsp {

WinampDSPModuleWrapper::WinampDSPModuleWrapper(std::shared_ptr<base::ScopedNativeLibrary> library,
                                               WinampDSPModule* module)
    : library_(std::move(library)), module_(module) {
  module_->library = library_->handle();
}

WinampDSPModuleWrapper::~WinampDSPModuleWrapper() {
  if (initialised_ && module_->Quit) CallOutside([this] { module_->Quit(module_); });
}

bool WinampDSPModuleWrapper::Initialise() {
  if (initialised_ || !module_->Init) return false;
  // A failed Init may be tried again, and until one succeeds ModifySamples hands back its frames
  // untouched.
  failed_ = !CallOutside([this] { module_->Init(module_); });
  initialised_ = !failed_;
  return initialised_;
}

bool WinampDSPModuleWrapper::Configure(HWND parent) {
  if (!initialised_ || !module_->Config) return false;
  // Modules crash without a display, and end the process on a parent that it doesn't know.
  if (!CanHoldNativeWindow(parent)) return false;
  SurviveXlibErrors();
  module_->parentWindow = parent;
  return CallOutside([this] { module_->Config(module_); });
}

int WinampDSPModuleWrapper::ModifySamples(void* samples, int frames, int bits, int channels,
                                          int rate) {
  if (failed_ || !module_->ModifySamples) return frames;
  // The module's count replaces `frames` through the reference. The call that fails gives -1, and
  // later ones leave at the test above.
  failed_ = !CallOutside(
      [&] { frames = module_->ModifySamples(module_, samples, frames, bits, channels, rate); });
  return failed_ ? -1 : frames;
}

}  // namespace dsp
