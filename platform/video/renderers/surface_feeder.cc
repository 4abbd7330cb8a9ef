/*
 * Carries pictures into surfaces that belong to an allocator-presenter. Connect and
 * ChangeD3DDevice lead to RequestSurfaces, and the allocator can come back through
 * AllocateSurfaceHelper for the surfaces themselves, which needs a device from SetD3DDevice first.
 * Present then borrows surface 0, uploads the picture and hands it to the presenter. type_ is set
 * only while allocator_ is, so a set type is enough to call the allocator.
 */
#include "platform/video/renderers/surface_feeder.h"

#include <algorithm>

#include "platform/video/direct3d/surfaces.h"

namespace video {

HRESULT SurfaceFeeder::AdviseSurfaceAllocator(uintptr_t user, IVMRSurfaceAllocator9* allocator) {
  if (!allocator) return E_POINTER;
  if (allocator_) return VFW_E_WRONG_STATE;
  // The presenter is looked up before allocator_ is stored, so a refused allocator leaves room for
  // another. A missing control_ is accepted.
  presenter_ = zenmo::Query<IVMRImagePresenter9>(allocator);
  if (!presenter_) return E_NOINTERFACE;
  user_ = user;
  allocator_ = allocator;
  control_ = QueryVmr<IVMRWindowlessControl>(allocator, VmrVersion::k9);
  return S_OK;
}

void SurfaceFeeder::ReleaseAllocator() {
  // This needs allocator_ to end the surfaces, so the pointers are dropped after it.
  Disconnect();
  control_ = nullptr;
  presenter_ = nullptr;
  allocator_ = nullptr;
}

HRESULT SurfaceFeeder::SetD3DDevice(IDirect3DDevice9* device, HMONITOR) {
  if (!device) return E_POINTER;
  device_ = device;
  return S_OK;
}

HRESULT SurfaceFeeder::ChangeD3DDevice(IDirect3DDevice9* device, HMONITOR monitor) {
  const HRESULT result = SetD3DDevice(device, monitor);
  // Without a connection there are no surfaces to replace, and the device is just kept for
  // Connect.
  if (FAILED(result) || !type_) return result;
  allocator_->TerminateDevice(user_);
  return RequestSurfaces();
}

HRESULT SurfaceFeeder::Connect(const PictureType& type) {
  if (!allocator_) return VFW_E_NO_ALLOCATOR;
  Disconnect();
  type_ = type;
  return RequestSurfaces();
}

void SurfaceFeeder::Disconnect() {
  // The exchange makes a second call do nothing, so Connect and ReleaseAllocator can call this
  // without knowing whether a type is set.
  if (std::exchange(type_, std::nullopt)) allocator_->TerminateDevice(user_);
}

HRESULT SurfaceFeeder::RequestSurfaces() {
  const PictureLayout& layout = type_->layout;
  // One buffer is enough, since Present fills and shows a single surface at a time. What the
  // allocator changes in info or count isn't kept.
  VMR9AllocationInfo info{VMR9AllocFlag_TextureSurface,
                          static_cast<DWORD>(layout.width),
                          static_cast<DWORD>(layout.height),
                          ToD3DFormat(layout.format),
                          D3DPOOL_DEFAULT,
                          1,
                          type_->aspect,
                          {layout.width, layout.height}};
  DWORD count = info.MinBuffers;
  return allocator_->InitializeDevice(user_, &info, &count);
}

HRESULT SurfaceFeeder::AllocateSurfaceHelper(const VMR9AllocationInfo* info, DWORD* count,
                                             scoped_refptr<IDirect3DSurface9>* surfaces) {
  if (!info || !count || !surfaces) return E_POINTER;
  if (!device_) return E_FAIL;
  HRESULT result = S_OK;
  for (DWORD i = 0; SUCCEEDED(result) && i < *count; ++i) {
    result = MakeSurface(*info, surfaces[i].Receive());
  }
  // If the third of four surfaces fails, the two already made are dropped too, and the caller has
  // nothing to release.
  if (FAILED(result)) std::fill_n(surfaces, *count, nullptr);
  return result;
}

HRESULT SurfaceFeeder::MakeSurface(const VMR9AllocationInfo& info, IDirect3DSurface9** out) {
  if (!(info.dwFlags & VMR9AllocFlag_TextureSurface)) {
    return device_->CreateOffscreenPlainSurface(info.dwWidth, info.dwHeight, info.Format, info.Pool,
                                                out);
  }
  // Only level 0 goes out. In Direct3D 9 that surface keeps its texture alive after this reference
  // is gone.
  scoped_refptr<IDirect3DTexture9> texture;
  const HRESULT result = device_->CreateTexture(info.dwWidth, info.dwHeight, 1, 0, info.Format,
                                                info.Pool, texture.Receive());
  return FAILED(result) ? result : texture->GetSurfaceLevel(0, out);
}

void SurfaceFeeder::Present(const Picture& picture) {
  scoped_refptr<IDirect3DSurface9> surface;
  // An allocation that failed in mid-play is tried again.
  if (FAILED(allocator_->GetSurface(user_, 0, 0, surface.Receive())) &&
      (FAILED(RequestSurfaces()) ||
       FAILED(allocator_->GetSurface(user_, 0, 0, surface.Receive())))) {
    return;
  }
  if (!MemorySurface::From(surface.get())->Upload(picture)) return;
  VMR9PresentationInfo info{surface.get()};
  presenter_->PresentImage(user_, &info);
}

}  // namespace video
