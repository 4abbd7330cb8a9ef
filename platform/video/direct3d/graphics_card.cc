/*
 * Holds the one GraphicsCard and works out display mode and abilities from its settings.
 */
#include "platform/video/direct3d/graphics_card.h"

#include <algorithm>

#include "platform/shared/include/window.h"

namespace video {

GraphicsCard& GraphicsCard::Get() {
  static GraphicsCard card;
  return card;
}

D3DDISPLAYMODE DisplayMode() {
  const SIZE screen = GetScreenSize();
  // Read once, so both sides get the same limit: with 1280, a screen of 1920 by 1080 gives 1280 by
  // 1080.
  const int largest = GraphicsCard::Get().largest_monitor_side;
  return {static_cast<UINT>(std::min(screen.cx, largest)),
          static_cast<UINT>(std::min(screen.cy, largest)), D3DFMT_X8R8G8B8};
}

D3DCAPS9 Capabilities() {
  return {0, GraphicsCard::Get().needs_power_of_two_textures ? D3DPTEXTURECAPS_POW2 : 0};
}

}  // namespace video
