// A renderless VMR-9's side of its allocator-presenter: it asks for surfaces, fills one
// with each picture, and has it presented.
#pragma once

#include "common/unknown.h"
#include "platform/video/pixels/picture_type.h"
#include "platform/video/renderers/vmr9_allocator.h"
#include "platform/video/renderers/vmr_interfaces.h"

namespace video {

// The graph's thread uses it while the filter is stopped, else the streaming thread.
class SurfaceFeeder : public zenmo::Implements<IVMRSurfaceAllocatorNotify9> {
 public:
  // VFW_E_NO_ALLOCATOR without an allocator.
  HRESULT Connect(const PictureType& type);
  void Disconnect();
  // These three need a connection.
  HRESULT StartPresenting() { return presenter_->StartPresenting(user_); }
  void StopPresenting() { presenter_->StopPresenting(user_); }
  void Present(const Picture& picture);

  // The allocator holds this object: one of the two has to let go.
  void ReleaseAllocator();
  // The allocator's, or null.
  IVMRWindowlessControl* windowless_control() const { return control_.get(); }

  // IVMRSurfaceAllocatorNotify9
  HRESULT AdviseSurfaceAllocator(uintptr_t user, IVMRSurfaceAllocator9* allocator) override;
  HRESULT SetD3DDevice(IDirect3DDevice9* device, HMONITOR monitor) override;
  HRESULT ChangeD3DDevice(IDirect3DDevice9* device, HMONITOR monitor) override;
  HRESULT AllocateSurfaceHelper(const VMR9AllocationInfo* info, DWORD* count,
                                scoped_refptr<IDirect3DSurface9>* surfaces) override;

 private:
  HRESULT RequestSurfaces();
  HRESULT MakeSurface(const VMR9AllocationInfo& info, IDirect3DSurface9** out);

  uintptr_t user_ = 0;
  scoped_refptr<IVMRSurfaceAllocator9> allocator_;
  scoped_refptr<IVMRImagePresenter9> presenter_;
  scoped_refptr<IVMRWindowlessControl> control_;
  scoped_refptr<IDirect3DDevice9> device_;
  std::optional<PictureType> type_;  // while it is connected
};

}  // namespace video
