// A black overlay in a renderer's mixer, which darkens the living picture.
#pragma once

#include "platform/win32/unknown.h"

namespace playcore {

// It darkens at once. Fails for a renderer that has no mixer bitmap.
HRESULT InstallDimmingOverlay(IUnknown* renderer);
// Makes it transparent, or dark again.
HRESULT UpdateDimmingOverlay(IUnknown* renderer, bool dimmed);

}  // namespace playcore
