// The panel of an effect without an editor: what it shows, and where.
#pragma once

#include <string>
#include <vector>

#include "platform/win32/rect.h"

namespace dsp {

// The values, which the dialog keeps.
struct ParameterPanel {
  static constexpr int kSliderEnd = 10000;

  std::vector<std::wstring> parameters;
  int selected = 0;
  int slider = 0;  // from 0 to kSliderEnd
  std::wstring text;
};

// What the user is in the middle of, which the window keeps.
struct PanelGesture {
  enum Drag { kNothing, kThumb, kScrollBar };

  Drag drag = kNothing;
  int thumb = 0;  // the slider's position while it is dragged
  bool dropped_down = false;
  int first_row = 0;  // the parameter at the top of the open list
};

namespace panel_layout {

// A dialog unit is 1.5 x 1.625 pixels.
constexpr RECT FromDialogUnits(int x, int y, int width, int height) {
  const auto across = [](int units) { return (units * 3 + 1) / 2; };
  const auto down = [](int units) { return (units * 13 + 4) / 8; };
  return {across(x), down(y), across(x + width), down(y + height)};
}

inline constexpr RECT kPanel = FromDialogUnits(0, 0, 277, 63);
inline constexpr RECT kList = FromDialogUnits(13, 10, 259, 13);   // control 1001, closed
inline constexpr RECT kSlider = FromDialogUnits(9, 26, 259, 12);  // control 1002
inline constexpr RECT kText = FromDialogUnits(108, 42, 63, 8);    // control 1003

// The open list covers the controls below it. The arrows of its scroll bar turn a page.
inline constexpr int kRowCount = 4;
inline constexpr int kRowHeight = 16;
inline constexpr int kButtonSide = 16;
inline constexpr RECT kRows{kList.left, kList.bottom, kList.right - kButtonSide,
                            kList.bottom + kRowCount* kRowHeight};
inline constexpr RECT kPageUp{kRows.right, kRows.top, kList.right, kRows.top + kButtonSide};
inline constexpr RECT kPageDown{kRows.right, kRows.bottom - kButtonSide, kList.right, kRows.bottom};
inline constexpr RECT kScrollTrack{kRows.right, kPageUp.bottom, kList.right, kPageDown.top};
static_assert(kRows.bottom <= kPanel.bottom);

// The middle of the slider's thumb travels from the first to the second.
inline constexpr int kThumbWidth = 10;
inline constexpr int kTravelStart = kSlider.left + kThumbWidth / 2;
inline constexpr int kTravelEnd = kSlider.right - kThumbWidth / 2;

// The highest `first_row`.
inline int LastPage(const ParameterPanel& panel) {
  const int count = static_cast<int>(panel.parameters.size());
  return count > kRowCount ? count - kRowCount : 0;
}

}  // namespace panel_layout
}  // namespace dsp
