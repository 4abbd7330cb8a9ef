// VMR-7 and VMR-9.
#pragma once

#include "platform/video/renderers/surface_feeder.h"
#include "platform/video/renderers/windowed_renderer.h"

namespace video {

// It begins as a windowed renderer. In the other modes its IVMRWindowlessControl is that
// of whoever draws: its own canvas, or the allocator-presenter. A renderless filter
// without one doesn't connect.
class MixingRenderer
    : public zenmo::ImplementsOn<WindowedRenderer, IVMRFilterConfig, IVMRWindowlessControl,
                                 IVMRAspectRatioControl, IVMRSurfaceAllocatorNotify> {
 public:
  explicit MixingRenderer(VmrVersion version);
  ~MixingRenderer() override;

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;
  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT BreakConnect() override;
  HRESULT Pause() override;
  HRESULT Stop() override;

  // IVMRFilterConfig
  HRESULT SetRenderingMode(VMRMode mode) override;

  // IVMRWindowlessControl and IVMRAspectRatioControl
  HRESULT GetNativeVideoSize(LONG* width, LONG* height, LONG* aspect_x, LONG* aspect_y) override;
  HRESULT SetVideoPosition(const RECT* source, const RECT* destination) override;
  HRESULT SetAspectRatioMode(DWORD mode) override;
  HRESULT SetVideoClippingWindow(HWND window) override;
  HRESULT RepaintVideo(HWND window) override;
  HRESULT GetCurrentImage(BYTE** bitmap) override;
  using WindowedRenderer::GetCurrentImage;

  // IVMRSurfaceAllocatorNotify
  HRESULT AdviseSurfaceAllocator(uintptr_t user, IVMRSurfaceAllocator* allocator) override;

 protected:
  HRESULT Prepare(const PictureType& type) override;
  void Show(const Picture& picture) override;

 private:
  // Null while a renderless VMR-9 has no allocator.
  IVMRWindowlessControl* control() const;

  const VmrVersion version_;
  // These are set before the connection.
  VMRMode mode_ = VMRMode_Windowed;
  bool lacks_allocator_ = false;         // of a renderless VMR-7
  scoped_refptr<SurfaceFeeder> feeder_;  // of a renderless VMR-9
};

}  // namespace video
