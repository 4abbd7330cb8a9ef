// The surfaces of a device. A texture or a swap chain is one object with its surface.
#pragma once

#include "common/unknown.h"
#include "platform/video/direct3d/direct3d.h"
#include "platform/video/direct3d/graphics_card.h"
#include "platform/video/pixels/drawing.h"

namespace video {

D3DFORMAT ToD3DFormat(PixelFormat format);

class MemorySurface : public zenmo::Implements<IDirect3DSurface9> {
 public:
  // There are no other surfaces than these.
  static MemorySurface* From(IDirect3DSurface9* surface) {
    return static_cast<MemorySurface*>(surface);
  }

  explicit MemorySurface(const DeviceHealth& health) : health_(health) {}

  // Once, before any other call.
  HRESULT Allocate(UINT width, UINT height, D3DFORMAT format);

  // The pixels. Of a picture that the surface was to show they are made now.
  const Picture& picture();
  // Fills the surface with a picture, of which it keeps a copy: presenting that takes one
  // step, from the picture to the window, and leaves the pixels out.
  void Show(const Picture& picture);
  // The last one of those, without what was drawn on it since.
  void ShowAgain() { has_pixels_ = false; }
  // Copies a picture into the top-left corner, and takes on its colour matrix. False for
  // another format.
  bool Upload(const Picture& picture);
  // S_OK, or how its device has failed.
  HRESULT device_state() const { return health_.state(); }

  HRESULT GetContainer(REFIID iid, void** out) override { return QueryInterface(iid, out); }
  HRESULT GetDesc(D3DSURFACE_DESC* out) override;
  HRESULT LockRect(D3DLOCKED_RECT* out, DWORD flags) override;
  HRESULT UnlockRect() override { return S_OK; }

 protected:
  // What `picture` has, or what its pixels are still to be made of.
  const Picture& shown() const { return has_pixels_ ? buffer_.picture() : waiting_.picture(); }
  // For a container, whose only surface has the index 0.
  HRESULT GetOwnSurface(UINT index, IDirect3DSurface9** out);

 private:
  const DeviceHealth health_;
  PictureBuffer buffer_;
  PictureBuffer waiting_;
  bool has_pixels_ = true;
  PictureScaler scaler_;
};

class Texture : public zenmo::ImplementsOn<MemorySurface, IDirect3DTexture9> {
 public:
  using ImplementsOn::ImplementsOn;

  HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** out) override {
    return GetOwnSurface(level, out);
  }
};

class SwapChain : public zenmo::ImplementsOn<MemorySurface, IDirect3DSwapChain9> {
 public:
  SwapChain(const DeviceHealth& health, HWND window) : ImplementsOn(health), window_(window) {}

  HRESULT GetBackBuffer(UINT index, IDirect3DSurface9** out) override {
    return GetOwnSurface(index, out);
  }
  HRESULT Present(const RECT* source, const RECT* destination, HWND window) override;

 private:
  const HWND window_;
  PicturePainter painter_;
};

}  // namespace video
