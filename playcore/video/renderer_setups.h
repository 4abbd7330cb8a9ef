// The three ways to set a video renderer up for the host's window, before it connects.
#pragma once

#include <vector>

#include "platform/graph/interfaces.h"

namespace playcore {

// Their numbers are those of IPlayerConfig2::SetOutputOptions.
enum class RendererSetup {
  kDefault,     // as it comes; the EVR with the player's presenter, if that is allowed
  kWindowless,  // a VMR that draws into the window
  kRenderless,  // a VMR with an allocator-presenter
};

struct RendererChoice {
  CLSID renderer;
  RendererSetup setup;

  bool operator==(const RendererChoice&) const = default;
};

// Each class in each set-up, the preferred ones first. GUID_NULL prefers no class.
std::vector<RendererChoice> RendererChoices(REFCLSID preferred_renderer, int preferred_setup);

// After a failure the renderer is of no use.
HRESULT SetUpRenderer(IBaseFilter* renderer, RendererSetup setup, HWND window);

}  // namespace playcore
