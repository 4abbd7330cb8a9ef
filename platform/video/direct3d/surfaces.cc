/*
 * Keeps a surface's pixels in memory, and puts off scaling a shown picture until its pixels are
 * needed. Show keeps a copy in waiting_ and clears has_pixels_; picture() then converts it into
 * buffer_, once, while a swap chain can present the waiting copy directly.
 */
#include "platform/video/direct3d/surfaces.h"

namespace video {

D3DFORMAT ToD3DFormat(PixelFormat format) {
  switch (format) {
    case PixelFormat::kRgb32: return D3DFMT_X8R8G8B8;
    case PixelFormat::kNv12: return D3DFMT_NV12;
    case PixelFormat::kYv12: return D3DFMT_YV12;
    case PixelFormat::kYuy2: return D3DFMT_YUY2;
    default: return D3DFMT_UNKNOWN;
  }
}

HRESULT MemorySurface::Allocate(UINT width, UINT height, D3DFORMAT format) {
  if (FAILED(device_state())) return device_state();
  const std::optional<PixelFormat> pixels =
      format == D3DFMT_X8R8G8B8 ? PixelFormat::kRgb32 : PixelFormatOf(SubtypeOfTag(format));
  // The way back must give the same format: a pixel format without a D3DFORMAT here becomes
  // D3DFMT_UNKNOWN and is refused.
  if (!pixels || ToD3DFormat(*pixels) != format) return D3DERR_INVALIDCALL;
  const PictureLayout layout{*pixels, static_cast<int>(width), static_cast<int>(height)};
  if (!layout.IsValid()) return D3DERR_INVALIDCALL;
  std::atomic<int>& left = GraphicsCard::Get().surfaces_left;
  if (left <= 0 || !buffer_.Allocate(layout)) return D3DERR_OUTOFVIDEOMEMORY;
  // Counts successful allocations, not living surfaces: nothing is given back when one goes.
  --left;
  return S_OK;
}

const Picture& MemorySurface::picture() {
  // The flag is set before converting, so a picture that fails is tried once and not at every
  // call.
  const Picture& pixels = buffer_.picture();
  // A picture that can't be scaled is black: the stream has to go on.
  if (!std::exchange(has_pixels_, true) && !scaler_.Convert(waiting_.picture(), pixels)) {
    FillPixels(pixels, 0);
  }
  return pixels;
}

void MemorySurface::Show(const Picture& from) {
  // Without memory for the copy the surface turns black now, and picture() leaves nothing pending
  // that could replace it.
  if (!waiting_.Allocate({from.format, from.width, from.height})) return FillPixels(picture(), 0);
  CopyPixels(from, waiting_.picture());
  // The layout given to Allocate has no matrix, so it is carried over separately.
  waiting_.set_matrix(from.matrix);
  has_pixels_ = false;
}

bool MemorySurface::Upload(const Picture& from) {
  // Asking picture() makes a pending picture first; otherwise it would later overwrite the upload.
  if (from.format != picture().format) return false;
  CopyPixels(from, picture());
  buffer_.set_matrix(from.matrix);
  return true;
}

HRESULT MemorySurface::GetDesc(D3DSURFACE_DESC* out) {
  if (!out) return D3DERR_INVALIDCALL;
  // Reads the buffer directly, as a description needs no pixels and shouldn't cause scaling.
  const Picture& pixels = buffer_.picture();
  *out = {ToD3DFormat(pixels.format), static_cast<UINT>(pixels.width),
          static_cast<UINT>(pixels.height)};
  return S_OK;
}

HRESULT MemorySurface::LockRect(D3DLOCKED_RECT* out, DWORD) {
  if (!out) return D3DERR_INVALIDCALL;
  *out = {picture().strides[0], picture().planes[0]};
  return S_OK;
}

HRESULT MemorySurface::GetOwnSurface(UINT index, IDirect3DSurface9** out) {
  if (index != 0 || !out) return D3DERR_INVALIDCALL;
  *out = scoped_refptr<IDirect3DSurface9>(this).Detach();
  return S_OK;
}

HRESULT SwapChain::Present(const RECT* source, const RECT* destination, HWND window) {
  if (FAILED(device_state())) return device_state();
  if (!window) window = window_;
  // A source rectangle is in the buffer's coordinates and needs its pixels. Without one, shown()
  // lets a waiting picture, which may have another size, be scaled just once, straight to the
  // window.
  const bool drawn = painter_.Draw(source ? picture().Part(*source) : shown(), window,
                                   destination ? *destination : WindowBounds(window));
  return drawn ? S_OK : E_FAIL;
}

}  // namespace video
