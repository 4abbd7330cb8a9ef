#include "playcore/video/vmr9/vmr_allocator.h"

#include <bit>

#include "platform/video/pixels/drawing.h"
#include "playcore/video/monitor_adapter.h"

namespace playcore {
namespace {

// Formats above it are four characters.
constexpr uint32_t kLastRgbFormat = FourCC("0000");

}  // namespace

VMRAllocator::VMRAllocator(HRESULT* result, HWND window) : window_(window) {
  *result = E_INVALIDARG;
  if (!IsWindow(window)) return;
  d3d_ = scoped_refptr<IDirect3D9>::Adopt(Direct3DCreate9(D3D_SDK_VERSION));
  *result = d3d_ ? CreateDevice() : E_FAIL;
}

HRESULT VMRAllocator::QueryInterface(REFIID iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  if (iid == IVMRSurfaceAllocator9::kIid || iid == IID_IUnknown) {
    *out = static_cast<IVMRSurfaceAllocator9*>(this);
  } else if (iid == IVMRImagePresenter9::kIid) {
    *out = static_cast<IVMRImagePresenter9*>(this);
  } else if (iid == IVMRWindowlessControl::kIid9) {
    *out = static_cast<IVMRWindowlessControl*>(this);
  } else {
    return E_NOINTERFACE;
  }
  AddRef();
  return S_OK;
}

ULONG VMRAllocator::Release() {
  const ULONG left = --ref_count_;
  if (left == 0) delete this;
  return left;
}

// ---- The device

UINT VMRAllocator::GetAdapterForWindow() const {
  return FindAdapterForWindow(d3d_.get(), window_).value_or(0);
}

HRESULT VMRAllocator::CreateDevice() {
  const UINT adapter = GetAdapterForWindow();
  D3DDISPLAYMODE mode{};
  HRESULT result = d3d_->GetAdapterDisplayMode(adapter, &mode);
  if (FAILED(result)) return result;
  const D3DPRESENT_PARAMETERS parameters{.BackBufferWidth = mode.Width,
                                         .BackBufferHeight = mode.Height,
                                         .BackBufferFormat = D3DFMT_X8R8G8B8,
                                         .hDeviceWindow = window_,
                                         .Flags = D3DPRESENTFLAG_VIDEO,
                                         .PresentationInterval = D3DPRESENT_INTERVAL_ONE};
  scoped_refptr<IDirect3DDevice9> device;
  scoped_refptr<IDirect3DSurface9> target, snapshot;
  D3DSURFACE_DESC size{};
  result = d3d_->CreateDevice(adapter, D3DDEVTYPE_HAL, window_,
                              D3DCREATE_SOFTWARE_VERTEXPROCESSING | D3DCREATE_MULTITHREADED,
                              &parameters, device.Receive());
  if (SUCCEEDED(result)) result = device->GetRenderTarget(0, target.Receive());
  if (SUCCEEDED(result)) result = target->GetDesc(&size);
  if (FAILED(result)) return result;
  result = device->CreateOffscreenPlainSurface(size.Width, size.Height, size.Format,
                                               D3DPOOL_SYSTEMMEM, snapshot.Receive());
  if (FAILED(result)) return result;
  ReleaseSurfaces();
  device_ = std::move(device);
  render_target_ = std::move(target);
  snapshot_surface_ = std::move(snapshot);
  return S_OK;
}

HRESULT VMRAllocator::AdviseNotify(IVMRSurfaceAllocatorNotify9* notify) {
  if (!notify) return E_POINTER;
  base::AutoLock hold(lock_);
  notify_ = notify;
  return notify_->SetD3DDevice(device_.get(), d3d_->GetAdapterMonitor(0));
}

// ---- Surfaces

HRESULT VMRAllocator::InitializeDevice(uintptr_t, VMR9AllocationInfo* info, DWORD* count) {
  if (!info || !count) return E_POINTER;
  if (*count == 0) return E_INVALIDARG;
  base::AutoLock hold(lock_);
  if (!notify_) return E_FAIL;
  ReleaseSurfaces();
  HRESULT result = FitTextureSize(info);
  if (SUCCEEDED(result)) result = AllocateSurfaces(info, count);
  if (FAILED(result)) {
    ReleaseSurfaces();
    return result;
  }
  allocation_info_ = *info;
  return scene_.Init(device_.get());
}

HRESULT VMRAllocator::FitTextureSize(VMR9AllocationInfo* info) {
  D3DCAPS9 caps{};
  const HRESULT result = device_->GetDeviceCaps(&caps);
  scene_.SetTextureExtent(1, 1);
  if (FAILED(result) || !(caps.TextureCaps & D3DPTEXTURECAPS_POW2)) return result;
  if (info->dwWidth > INT32_MAX || info->dwHeight > INT32_MAX) return E_INVALIDARG;
  const DWORD width = std::bit_ceil(info->dwWidth), height = std::bit_ceil(info->dwHeight);
  scene_.SetTextureExtent(static_cast<float>(info->dwWidth) / static_cast<float>(width),
                          static_cast<float>(info->dwHeight) / static_cast<float>(height));
  info->dwWidth = width;
  info->dwHeight = height;
  return S_OK;
}

HRESULT VMRAllocator::AllocateSurfaces(VMR9AllocationInfo* info, DWORD* count) {
  const bool is_render_target = info->dwFlags & VMR9AllocFlag_3DRenderTarget;
  if (is_render_target) info->dwFlags |= VMR9AllocFlag_TextureSurface;
  if (info->Format > kLastRgbFormat) {
    D3DDISPLAYMODE mode{};
    HRESULT result = device_->GetDisplayMode(0, &mode);
    if (FAILED(result)) return result;
    result = device_->CreateTexture(info->dwWidth, info->dwHeight, 1, D3DUSAGE_RENDERTARGET,
                                    mode.Format, D3DPOOL_DEFAULT, private_texture_.Receive());
    if (FAILED(result)) return result;
  }
  surfaces_.assign(*count, nullptr);
  const HRESULT result = notify_->AllocateSurfaceHelper(info, count, surfaces_.data());
  if (SUCCEEDED(result) || is_render_target) return result;
  // Not every format can be a texture.
  info->dwFlags = (info->dwFlags & ~VMR9AllocFlag_TextureSurface) | VMR9AllocFlag_OffscreenSurface;
  surfaces_.assign(*count, nullptr);
  return notify_->AllocateSurfaceHelper(info, count, surfaces_.data());
}

void VMRAllocator::ReleaseSurfaces() {
  surfaces_.clear();
  private_texture_ = nullptr;
}

HRESULT VMRAllocator::TerminateDevice(uintptr_t) {
  base::AutoLock hold(lock_);
  ReleaseSurfaces();
  return S_OK;
}

HRESULT VMRAllocator::GetSurface(uintptr_t, DWORD index, DWORD, IDirect3DSurface9** out) {
  if (!out) return E_POINTER;
  base::AutoLock hold(lock_);
  if (index >= surfaces_.size()) return E_FAIL;
  *out = scoped_refptr(surfaces_[index]).Detach();
  return S_OK;
}

// ---- Presenting

HRESULT VMRAllocator::StartPresenting(uintptr_t) {
  base::AutoLock hold(lock_);
  return device_ ? S_OK : E_FAIL;
}

HRESULT VMRAllocator::PresentImage(uintptr_t, VMR9PresentationInfo* info) {
  base::AutoLock hold(lock_);
  const HRESULT drawn = Draw(info);
  const bool lost =
      drawn == D3DERR_DEVICELOST && device_->TestCooperativeLevel() == D3DERR_DEVICENOTRESET;
  D3DDEVICE_CREATION_PARAMETERS creation{};
  const bool known = SUCCEEDED(device_->GetCreationParameters(&creation));
  const HMONITOR monitor = d3d_->GetAdapterMonitor(creation.AdapterOrdinal);
  const bool moved = known && d3d_->GetAdapterMonitor(GetAdapterForWindow()) != monitor;
  if (!notify_ || (!lost && !moved)) return drawn == D3DERR_DEVICELOST ? S_OK : drawn;
  const HRESULT result = CreateDevice();
  return FAILED(result) ? result : notify_->ChangeD3DDevice(device_.get(), monitor);
}

HRESULT VMRAllocator::Draw(const VMR9PresentationInfo* info) {
  if (!info || !info->lpSurf) return E_POINTER;
  HRESULT result = device_->SetRenderTarget(0, render_target_.get());
  if (FAILED(result)) return result;
  scoped_refptr<IDirect3DTexture9> texture = private_texture_;
  if (texture) {
    scoped_refptr<IDirect3DSurface9> level;
    result = texture->GetSurfaceLevel(0, level.Receive());
    if (SUCCEEDED(result)) result = device_->StretchRect(info->lpSurf, level.get(), D3DTEXF_NONE);
  } else {
    result = info->lpSurf->GetContainer(IDirect3DTexture9::kIid, texture.ReceiveVoid());
  }
  return FAILED(result) ? result : PresentTexture(texture.get());
}

HRESULT VMRAllocator::PresentTexture(IDirect3DTexture9* texture) {
  const HRESULT result = scene_.Draw(device_.get(), texture);
  if (FAILED(result)) return result;
  const RECT place = FittedRect();
  return device_->Present(source_rect_ ? &*source_rect_ : nullptr, &place, nullptr);
}

// ---- IVMRWindowlessControl

RECT VMRAllocator::FittedRect() const {
  const RECT destination = destination_rect_.value_or(video::WindowBounds(window_));
  const RECT bounds{0, 0, Width(destination), Height(destination)};
  SIZE aspect = allocation_info_.szAspectRatio;
  if (aspect.cx <= 0 || aspect.cy <= 0) {
    aspect = {static_cast<LONG>(allocation_info_.dwWidth),
              static_cast<LONG>(allocation_info_.dwHeight)};
  }
  if (aspect.cx <= 0 || aspect.cy <= 0) return bounds;
  return video::ComputeLetterboxRect(bounds, aspect.cx, aspect.cy);
}

HRESULT VMRAllocator::GetNativeVideoSize(LONG* width, LONG* height, LONG* aspect_x,
                                         LONG* aspect_y) {
  base::AutoLock hold(lock_);
  if (width) *width = static_cast<LONG>(allocation_info_.dwWidth);
  if (height) *height = static_cast<LONG>(allocation_info_.dwHeight);
  if (aspect_x) *aspect_x = allocation_info_.szAspectRatio.cx;
  if (aspect_y) *aspect_y = allocation_info_.szAspectRatio.cy;
  return S_OK;
}

HRESULT VMRAllocator::SetVideoPosition(const RECT* source, const RECT* destination) {
  base::AutoLock hold(lock_);
  if (source) source_rect_ = *source;
  if (destination) destination_rect_ = *destination;
  return S_OK;
}

HRESULT VMRAllocator::RepaintVideo(HWND window) {
  base::AutoLock hold(lock_);
  if (!device_) return S_OK;
  video::FillBlackAround(window, FittedRect());
  return PresentTexture(private_texture_.get());
}

HRESULT VMRAllocator::GetCurrentImage(BYTE** bitmap) {
  if (!bitmap) return E_POINTER;
  base::AutoLock hold(lock_);
  if (!private_texture_) return E_FAIL;
  D3DSURFACE_DESC size{};
  D3DLOCKED_RECT pixels{};
  HRESULT result = device_->SetRenderTarget(0, render_target_.get());
  if (FAILED(result)) return result;
  result = device_->GetRenderTargetData(render_target_.get(), snapshot_surface_.get());
  if (SUCCEEDED(result)) result = snapshot_surface_->GetDesc(&size);
  if (SUCCEEDED(result)) result = snapshot_surface_->LockRect(&pixels, D3DLOCK_READONLY);
  if (FAILED(result)) return result;
  const video::Picture picture{video::PixelFormat::kRgb32,
                               static_cast<int>(size.Width),
                               static_cast<int>(size.Height),
                               {static_cast<uint8_t*>(pixels.pBits)},
                               {pixels.Pitch}};
  *bitmap = video::MakePackedBitmap(picture, video::RowOrder::kTopDown).release();
  snapshot_surface_->UnlockRect();
  return *bitmap ? S_OK : E_FAIL;
}

}  // namespace playcore
