/*
 * Paints the whole panel anew at each call, from the panel's values and the gesture under way, and
 * keeps nothing in between. PaintPanel goes from back to front: face, closed list, slider and
 * text, then the open list with its scroll bar over them. All of it passes through a Canvas, which
 * wraps the caller's pixels in a cairo surface and clips each shape to its rectangle.
 */
#include "dsp/plugins/panel/panel_painter.h"

#include <cairo.h>

#include <algorithm>
#include <memory>

#include "platform/base/encodings.h"

namespace dsp {
namespace {

using namespace panel_layout;

// Colours are 0xRRGGBB, as Pen takes them apart: kAccent is red 42, green 111, blue 201.
constexpr uint32_t kFace = 0xF0F0F0;
constexpr uint32_t kPaper = 0xFFFFFF;
constexpr uint32_t kInk = 0x000000;
constexpr uint32_t kEdge = 0x7A7A7A;
constexpr uint32_t kAccent = 0x2A6FC9;
constexpr double kFontPixels = 11;  // 8 points

// Draws straight into the surface's pixels, without a copy, so they must outlive it.
class Canvas {
 public:
  enum Alignment { kLeft, kCentre };
  // The values are signs: Arrow multiplies its vertical offsets by them.
  enum Direction { kUp = -1, kDown = 1 };

  explicit Canvas(const Surface& surface)
      : image_(cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(surface.pixels),
                                                   CAIRO_FORMAT_RGB24, surface.width,
                                                   surface.height, 4 * surface.width),
               &cairo_surface_destroy) {}

  void Fill(const RECT& rect, uint32_t colour) { cairo_paint(Pen(rect, colour).get()); }

  // The edge fills all of it, and the colour then leaves one pixel of that on each side. A box 4
  // pixels high has 2 of its own colour.
  void Box(const RECT& rect, uint32_t colour) {
    Fill(rect, kEdge);
    Fill({rect.left + 1, rect.top + 1, rect.right - 1, rect.bottom - 1}, colour);
  }

  void Arrow(const RECT& rect, Direction direction) {
    const PenPtr pen = Pen(rect, kInk);
    // The tip lies 2 pixels past the middle and the base 4 pixels behind it. In a square of 16,
    // kDown goes from (8, 10) to (4, 6) and (12, 6); cairo_fill closes the triangle.
    cairo_move_to(pen.get(), Width(rect) / 2.0, Height(rect) / 2.0 + 2 * direction);
    cairo_rel_line_to(pen.get(), -4, -4 * direction);
    cairo_rel_line_to(pen.get(), 8, 0);
    cairo_fill(pen.get());
  }

  // One line; what doesn't fit is cut off at its end.
  void Text(const RECT& rect, const std::wstring& wide, uint32_t colour, Alignment alignment) {
    const PenPtr pen = Pen(rect, colour);
    const std::string text = base::WideToUTF8(wide);
    cairo_select_font_face(pen.get(), "DejaVu Sans", CAIRO_FONT_SLANT_NORMAL,
                           CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(pen.get(), kFontPixels);
    cairo_text_extents_t extents;
    cairo_text_extents(pen.get(), text.c_str(), &extents);
    // A text wider than the rectangle would get a negative start and lose its beginning too, hence
    // the 0. The int puts it on a whole pixel: 100 wide with an advance of 61 starts at 19.
    const int x = alignment == kLeft ? 4 : std::max(0.0, (Width(rect) - extents.x_advance) / 2);
    // The height is that of the baseline, not of the text's top.
    cairo_move_to(pen.get(), x, Height(rect) / 2 + 4);
    cairo_show_text(pen.get(), text.c_str());
  }

 private:
  using PenPtr = std::unique_ptr<cairo_t, decltype(&cairo_destroy)>;

  // It draws within the rectangle, and counts from its corner. Each shape has its own,
  // since a text that cairo refuses would spoil all that follows.
  PenPtr Pen(const RECT& rect, uint32_t colour) {
    PenPtr pen(cairo_create(image_.get()), &cairo_destroy);
    cairo_translate(pen.get(), rect.left, rect.top);
    cairo_rectangle(pen.get(), 0, 0, Width(rect), Height(rect));
    // Clipping also uses up the path, so the shape drawn next starts with an empty one.
    cairo_clip(pen.get());
    // Red has no mask: the top byte of a colour must be 0.
    cairo_set_source_rgb(pen.get(), (colour >> 16) / 255.0, (colour >> 8 & 0xFF) / 255.0,
                         (colour & 0xFF) / 255.0);
    return pen;
  }

  const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> image_;
};

// Any index may come in: a selection that names no parameter, or a row past the end of a short
// list.
bool HasParameter(const ParameterPanel& panel, int index) {
  return index >= 0 && index < std::ssize(panel.parameters);
}

void PaintClosedList(Canvas& canvas, const ParameterPanel& panel) {
  canvas.Box(kList, kPaper);
  canvas.Arrow({kRows.right, kList.top, kList.right, kList.bottom}, Canvas::kDown);
  if (!HasParameter(panel, panel.selected)) return;
  // Ends where the arrow's field begins, so a long name doesn't run into it.
  canvas.Text({kList.left + 1, kList.top, kRows.right, kList.bottom},
              panel.parameters[panel.selected], kInk, Canvas::kLeft);
}

void PaintSlider(Canvas& canvas, int position) {
  const int y = (kSlider.top + kSlider.bottom) / 2;
  // The thumb's middle, from kTravelStart at 0 to kTravelEnd at kSliderEnd. The product comes
  // before the division, which would otherwise round nearly every position down to 0.
  const int x = kTravelStart + (kTravelEnd - kTravelStart) * position / ParameterPanel::kSliderEnd;
  canvas.Box({kTravelStart, y - 2, kTravelEnd, y + 2}, kPaper);
  canvas.Fill({x - kThumbWidth / 2, kSlider.top, x + kThumbWidth / 2, kSlider.bottom}, kAccent);
}

void PaintRows(Canvas& canvas, const ParameterPanel& panel, int first_row) {
  // One pixel higher and lower than the rows, so that they don't cover its edge.
  canvas.Box({kRows.left, kRows.top - 1, kList.right, kRows.bottom + 1}, kPaper);
  // With 8 parameters and first_row 5, at most three rows are drawn and the rest stays paper.
  for (int row = 0; row < kRowCount && HasParameter(panel, first_row + row); ++row) {
    const int top = kRows.top + row * kRowHeight;
    const RECT rect{kRows.left + 1, top, kRows.right, top + kRowHeight};
    const bool selected = first_row + row == panel.selected;
    if (selected) canvas.Fill(rect, kAccent);
    canvas.Text(rect, panel.parameters[first_row + row], selected ? kPaper : kInk, Canvas::kLeft);
  }
}

void PaintScrollBar(Canvas& canvas, int first_row, int last_page) {
  constexpr int kKnobHeight = 6;
  canvas.Fill({kRows.right, kRows.top, kList.right - 1, kRows.bottom}, kFace);
  // Everything fits on one page. The division below also needs this return.
  if (last_page == 0) return;
  canvas.Arrow(kPageUp, Canvas::kUp);
  canvas.Arrow(kPageDown, Canvas::kDown);
  // The knob's own height is taken off the way, so it ends flush with the track: 56 pixels with
  // first_row 3 of 10 put it 15 below the top.
  const int top = kScrollTrack.top + (Height(kScrollTrack) - kKnobHeight) * first_row / last_page;
  canvas.Fill({kScrollTrack.left + 2, top, kScrollTrack.right - 2, top + kKnobHeight}, kEdge);
}

}  // namespace

void PaintPanel(const Surface& surface, const ParameterPanel& panel, const PanelGesture& gesture) {
  Canvas canvas(surface);
  canvas.Fill(kPanel, kFace);
  PaintClosedList(canvas, panel);
  // The panel's own value doesn't follow a drag, since the listener hears of it only at the
  // release.
  PaintSlider(canvas, gesture.drag == PanelGesture::kThumb ? gesture.thumb : panel.slider);
  canvas.Text(kText, panel.text, kInk, Canvas::kCentre);
  if (!gesture.dropped_down) return;
  PaintRows(canvas, panel, gesture.first_row);
  PaintScrollBar(canvas, gesture.first_row, LastPage(panel));
}

}  // namespace dsp
