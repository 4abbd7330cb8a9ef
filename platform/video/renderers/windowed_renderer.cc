/*
 * Shows RGB32 pictures in a window that the filter creates and a host places inside its own. The
 * constructor ties window and canvas together, and from then on the canvas does the painting.
 * put_Owner has to succeed before put_Visible can. window_mutex_ guards owner_, visible_ and
 * place_, while the canvas has its own lock for the pictures.
 */
#include "platform/video/renderers/windowed_renderer.h"

#include <cstring>

namespace video {
namespace {

// The window's user data is its message drain. The filter may be gone at any moment.
LRESULT RendererWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  const HWND drain = GetWindowUserData(window);
  RECT own, other;
  // The range covers moves and the left button going down or up. If the drain has no rectangle to
  // read, nothing is posted.
  if (message >= WM_MOUSEMOVE && message <= WM_LBUTTONUP && GetWindowRect(window, &own) &&
      GetWindowRect(drain, &other)) {
    // With this window's left edge at 100, the drain's at 40 and the pointer at 5, x becomes 65. A
    // point left of the drain wraps, -3 to 65533, and reads as -3 again in 16 signed bits. Without
    // the cast its sign bits would spill over y.
    const auto x = static_cast<uint16_t>(PointerX(lparam) + own.left - other.left);
    const auto y = static_cast<uint16_t>(PointerY(lparam) + own.top - other.top);
    PostMessageW(drain, message, wparam, LPARAM{y} << 16 | x);
  }
  return DefWindowProcW(window, message, wparam, lparam);
}

}  // namespace

WindowedRenderer::WindowedRenderer(REFCLSID clsid)
    : ImplementsOn(clsid),
      window_(CreateWindowW(nullptr, nullptr, 0, 0, 1, 1, &RendererWindowProc)) {
  canvas_->SetVideoClippingWindow(window_);
}

WindowedRenderer::~WindowedRenderer() { CloseWindow(); }

HRESULT WindowedRenderer::NonDelegatingQueryInterface(REFIID iid, void** out) {
  // IBasicVideo2 extends IBasicVideo, so one pointer serves both ids.
  return ImplementsOn::NonDelegatingQueryInterface(
      iid == IBasicVideo::kIid ? IBasicVideo2::kIid : iid, out);
}

HRESULT WindowedRenderer::CheckMediaType(const MediaType* type) {
  const bool taken = type->subtype == MEDIASUBTYPE_RGB32 && PictureType::Read(*type);
  return taken ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT WindowedRenderer::Prepare(const PictureType& type) {
  canvas_->SetType(type);
  return S_OK;
}

HRESULT WindowedRenderer::put_Owner(HWND owner) {
  std::lock_guard hold(window_mutex_);
  if (!owner || !SetParent(window_, owner)) return E_INVALIDARG;
  owner_ = owner;
  return S_OK;
}

HRESULT WindowedRenderer::put_MessageDrain(HWND drain) {
  return SetWindowUserData(window_, drain) ? S_OK : E_FAIL;
}

HRESULT WindowedRenderer::put_Visible(LONG visible) {
  std::lock_guard hold(window_mutex_);
  if (!owner_) return E_UNEXPECTED;
  const bool hides = visible_ && visible == OAFALSE;
  visible_ = visible != OAFALSE;
  // Else whatever the owner painted long ago would flash up.
  if (hides) canvas_->DrawElsewhere(owner_, place_);
  // The bool arrives as 1, which is SW_SHOWNORMAL, or as 0, which hides.
  if (!ShowWindow(window_, visible_)) return E_FAIL;
  if (hides) InvalidateRect(owner_, nullptr);
  return S_OK;
}

HRESULT WindowedRenderer::get_Visible(LONG* out) {
  if (!out) return E_POINTER;
  std::lock_guard hold(window_mutex_);
  *out = visible_ ? OATRUE : OAFALSE;
  return S_OK;
}

HRESULT WindowedRenderer::SetWindowPosition(LONG left, LONG top, LONG width, LONG height) {
  std::lock_guard hold(window_mutex_);
  if (!MoveWindow(window_, left, top, width, height)) return E_FAIL;
  // place_ is in the owner's coordinates, the canvas's rectangle in the window's own: 10, 20, 320,
  // 240 gives {10, 20, 330, 260} here and {0, 0, 320, 240} below.
  place_ = {left, top, left + width, top + height};
  const RECT whole{0, 0, width, height};
  canvas_->SetVideoPosition(nullptr, &whole);
  // While paused, no new picture would come to fill the new size.
  return canvas_->RepaintVideo(window_);
}

HRESULT WindowedRenderer::GetCurrentImage(LONG* size, LONG* buffer) {
  if (!size) return E_POINTER;
  PictureLayout layout;
  HRESULT result = canvas_->GetNativeVideoSize(&layout.width, &layout.height, nullptr, nullptr);
  if (FAILED(result)) return result;
  // Answered from the type alone, without waiting for a picture. Only width and height were filled
  // in, so the format is PictureLayout's default.
  if (!buffer) {
    *size = static_cast<LONG>(sizeof(BITMAPINFOHEADER) + layout.Bytes());
    return S_OK;
  }
  BYTE* made = nullptr;
  result = WaitForPicture() ? canvas_->GetCurrentImage(&made) : E_FAIL;
  if (FAILED(result)) return result;
  // Owns the bitmap from here on, so it is also freed when the buffer proves too small.
  const TaskMemory<BYTE> bitmap(made);
  const int64_t bytes =
      sizeof(BITMAPINFOHEADER) + reinterpret_cast<BITMAPINFOHEADER*>(made)->biSizeImage;
  if (*size < bytes) return E_OUTOFMEMORY;
  std::memcpy(buffer, made, bytes);
  return S_OK;
}

HRESULT WindowedRenderer::GetPreferredAspectRatio(LONG* x, LONG* y) {
  return x && y ? canvas_->GetNativeVideoSize(nullptr, nullptr, x, y) : E_POINTER;
}

}  // namespace video
