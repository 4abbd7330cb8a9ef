// A rectangle of pixels. Its right and bottom edges lie just outside.
#pragma once

#include "platform/win32/types.h"

struct RECT {
  LONG left;
  LONG top;
  LONG right;
  LONG bottom;

  bool operator==(const RECT&) const = default;
};

constexpr LONG Width(const RECT& rect) { return rect.right - rect.left; }
constexpr LONG Height(const RECT& rect) { return rect.bottom - rect.top; }
constexpr bool Contains(const RECT& rect, LONG x, LONG y) {
  return x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom;
}
