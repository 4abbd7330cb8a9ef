/*
 * Keeps a copy of the newest picture and paints it both on arrival and on request. The renderer
 * calls SetType and Show, the host sets window, place and aspect mode, and one mutex covers them
 * all. It isn't recursive, so Draw takes no lock and expects it to be held. The setters draw
 * nothing: a change shows with the next Show or RepaintVideo.
 */
#include "platform/video/renderers/video_canvas.h"

namespace video {

void VideoCanvas::SetType(const PictureType& type) {
  std::lock_guard hold(mutex_);
  type_ = type;
}

void VideoCanvas::Show(const Picture& picture) {
  std::lock_guard hold(mutex_);
  if (!last_.Allocate({picture.format, picture.width, picture.height})) return;
  // RepaintVideo and GetCurrentImage use this copy long after the caller's pixels may be gone.
  CopyPixels(picture, last_.picture());
  Draw();
}

void VideoCanvas::Draw() {
  if (last_.empty()) return;
  painter_.Draw(last_.picture(), window_,
                letterbox_ ? ComputeLetterboxRect(destination_, type_.aspect.cx, type_.aspect.cy)
                           : destination_);
}

void VideoCanvas::DrawElsewhere(HWND window, const RECT& place) {
  std::lock_guard hold(mutex_);
  if (!last_.empty()) painter_.Draw(last_.picture(), window, place);
}

HRESULT VideoCanvas::GetNativeVideoSize(LONG* width, LONG* height, LONG* aspect_x, LONG* aspect_y) {
  std::lock_guard hold(mutex_);
  if (!type_.layout.IsValid()) return VFW_E_NOT_CONNECTED;
  if (width) *width = type_.layout.width;
  if (height) *height = type_.layout.height;
  if (aspect_x) *aspect_x = type_.aspect.cx;
  if (aspect_y) *aspect_y = type_.aspect.cy;
  return S_OK;
}

HRESULT VideoCanvas::SetVideoPosition(const RECT* source, const RECT* destination) {
  if (source) return E_NOTIMPL;
  std::lock_guard hold(mutex_);
  // Null keeps the old place.
  if (destination) destination_ = *destination;
  return S_OK;
}

HRESULT VideoCanvas::SetAspectRatioMode(DWORD mode) {
  std::lock_guard hold(mutex_);
  // With any other mode the picture is stretched to the destination.
  letterbox_ = mode == VMR_ARMODE_LETTER_BOX;
  return S_OK;
}

HRESULT VideoCanvas::SetVideoClippingWindow(HWND window) {
  // Null fails here too, so a window once set can be replaced but not taken away.
  if (!IsWindow(window)) return E_INVALIDARG;
  std::lock_guard hold(mutex_);
  window_ = window;
  return S_OK;
}

HRESULT VideoCanvas::RepaintVideo(HWND window) {
  std::lock_guard hold(mutex_);
  if (window != window_) return E_INVALIDARG;
  Draw();
  return S_OK;
}

// On success the memory passes to the caller, who has to free it.
HRESULT VideoCanvas::GetCurrentImage(BYTE** bitmap) {
  if (!bitmap) return E_POINTER;
  std::lock_guard hold(mutex_);
  *bitmap = MakePackedBitmap(last_.picture(), RowOrder::kBottomUp).release();
  return *bitmap ? S_OK : E_FAIL;
}

}  // namespace video
