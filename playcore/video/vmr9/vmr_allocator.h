// The player's own allocator-presenter for a renderless VMR-9. It owns a device for the
// host's window, draws each picture as a quad into a back buffer of the screen's size, and
// presents that into the fitted part of the window.
#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "platform/base/lock.h"
#include "platform/video/renderers/vmr9_allocator.h"
#include "platform/video/renderers/vmr_interfaces.h"
#include "playcore/video/vmr9/plane_scene.h"

namespace playcore {

// Any thread may call it. The device is replaced when it is lost, and when the window has
// moved to another monitor.
class VMRAllocator final : public IVMRSurfaceAllocator9,
                           public IVMRImagePresenter9,
                           public IVMRWindowlessControl {
 public:
  // With one reference, the creator's. E_INVALIDARG for a dead window; after a failure it
  // can only be released.
  VMRAllocator(HRESULT* result, HWND window);

  HRESULT QueryInterface(REFIID iid, void** out) override;
  ULONG AddRef() override { return ++ref_count_; }
  ULONG Release() override;

  // IVMRSurfaceAllocator9
  HRESULT InitializeDevice(uintptr_t user, VMR9AllocationInfo* info, DWORD* count) override;
  HRESULT TerminateDevice(uintptr_t user) override;
  HRESULT GetSurface(uintptr_t user, DWORD index, DWORD flags, IDirect3DSurface9** out) override;
  HRESULT AdviseNotify(IVMRSurfaceAllocatorNotify9* notify) override;

  // IVMRImagePresenter9
  HRESULT StartPresenting(uintptr_t user) override;
  HRESULT StopPresenting(uintptr_t user) override { return S_OK; }
  HRESULT PresentImage(uintptr_t user, VMR9PresentationInfo* info) override;

  // IVMRWindowlessControl. Only YUV pictures can be repainted and copied.
  HRESULT GetNativeVideoSize(LONG* width, LONG* height, LONG* aspect_x, LONG* aspect_y) override;
  HRESULT SetVideoPosition(const RECT* source, const RECT* destination) override;
  HRESULT SetAspectRatioMode(DWORD mode) override { return E_NOTIMPL; }
  HRESULT SetVideoClippingWindow(HWND window) override { return E_NOTIMPL; }
  HRESULT RepaintVideo(HWND window) override;
  HRESULT GetCurrentImage(BYTE** bitmap) override;

 private:
  ~VMRAllocator() = default;

  // All under the lock.
  UINT GetAdapterForWindow() const;
  // A failure keeps the old device, so that the next picture tries again.
  HRESULT CreateDevice();
  HRESULT FitTextureSize(VMR9AllocationInfo* info);
  HRESULT AllocateSurfaces(VMR9AllocationInfo* info, DWORD* count);
  void ReleaseSurfaces();
  HRESULT Draw(const VMR9PresentationInfo* info);
  HRESULT PresentTexture(IDirect3DTexture9* texture);
  RECT FittedRect() const;

  const HWND window_;
  std::atomic<ULONG> ref_count_{1};

  base::Lock lock_;  // the filter calls back inside it
  scoped_refptr<IDirect3D9> d3d_;
  scoped_refptr<IDirect3DDevice9> device_;
  scoped_refptr<IVMRSurfaceAllocatorNotify9> notify_;
  scoped_refptr<IDirect3DSurface9> render_target_;
  scoped_refptr<IDirect3DSurface9> snapshot_surface_;
  std::vector<scoped_refptr<IDirect3DSurface9>> surfaces_;
  scoped_refptr<IDirect3DTexture9> private_texture_;  // what YUV surfaces are converted into
  PlaneScene scene_;
  VMR9AllocationInfo allocation_info_{};  // with the enlarged size
  std::optional<RECT> source_rect_;
  std::optional<RECT> destination_rect_;
};

}  // namespace playcore
