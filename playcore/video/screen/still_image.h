// The darkened copy of a picture that stands in for a video while it is held.
#pragma once

#include <memory>

#include "platform/video/pixels/drawing.h"

namespace playcore {

// A packed bitmap in task memory; empty for none.
using StillImage = std::shared_ptr<BYTE>;

// In place: about 37.5 % of the brightness, the rows from the top down, and a positive
// height.
void PrepareStillImage(BYTE* bitmap);

// A prepared image of 32 bits a pixel, fitted into the window between black bars.
void DrawStillImage(HWND window, SIZE aspect, BYTE* bitmap);

}  // namespace playcore
