// Which display adapter shows a window.
#pragma once

#include <optional>

#include "platform/video/direct3d/direct3d.h"

namespace playcore {

// Nothing when no adapter reports the window's monitor.
inline std::optional<UINT> FindAdapterForWindow(IDirect3D9* d3d, HWND window) {
  const HMONITOR monitor = MonitorFromWindow(window);
  for (UINT adapter = 0; adapter < d3d->GetAdapterCount(); ++adapter) {
    if (d3d->GetAdapterMonitor(adapter) == monitor) return adapter;
  }
  return std::nullopt;
}

}  // namespace playcore
