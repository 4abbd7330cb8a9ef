// How a renderless VMR-9 works with an allocator-presenter, which owns the surfaces and
// shows them.
#pragma once

#include "platform/graph/media_time.h"
#include "platform/video/direct3d/direct3d.h"

inline constexpr DWORD VMR9AllocFlag_3DRenderTarget = 1;
inline constexpr DWORD VMR9AllocFlag_TextureSurface = 4;
inline constexpr DWORD VMR9AllocFlag_OffscreenSurface = 8;

struct VMR9AllocationInfo {
  DWORD dwFlags;
  DWORD dwWidth;
  DWORD dwHeight;
  D3DFORMAT Format;
  D3DPOOL Pool;
  DWORD MinBuffers;
  SIZE szAspectRatio;
  SIZE szNativeSize;
};

struct VMR9PresentationInfo {
  IDirect3DSurface9* lpSurf;
};

struct IVMRSurfaceAllocatorNotify9;

struct IVMRSurfaceAllocator9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("8D5148EA-3F5D-46CF-9DF1-D1B896EEDB1F");

  // At the connection, and inside ChangeD3DDevice. It may enlarge the size in `info`.
  virtual HRESULT InitializeDevice(uintptr_t user, VMR9AllocationInfo* info, DWORD* count) = 0;
  virtual HRESULT TerminateDevice(uintptr_t user) = 0;
  virtual HRESULT GetSurface(uintptr_t user, DWORD index, DWORD flags, IDirect3DSurface9** out) = 0;
  virtual HRESULT AdviseNotify(IVMRSurfaceAllocatorNotify9* notify) = 0;

 protected:
  ~IVMRSurfaceAllocator9() = default;
};

struct IVMRImagePresenter9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("69188C61-12A3-40F0-8FFC-342E7B433FD7");

  virtual HRESULT StartPresenting(uintptr_t user) = 0;
  virtual HRESULT StopPresenting(uintptr_t user) = 0;
  // On the streaming thread, when the picture is due. A failure costs only this one.
  virtual HRESULT PresentImage(uintptr_t user, VMR9PresentationInfo* info) = 0;

 protected:
  ~IVMRImagePresenter9() = default;
};

// A renderless filter hands it out. It doesn't keep the filter alive.
struct IVMRSurfaceAllocatorNotify9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("DCA3F5DF-BB3A-4D03-BD81-84614BFBFA0C");

  // The allocator also answers IVMRImagePresenter9, and VMR-9's IVMRWindowlessControl.
  virtual HRESULT AdviseSurfaceAllocator(uintptr_t user, IVMRSurfaceAllocator9* allocator) = 0;
  virtual HRESULT SetD3DDevice(IDirect3DDevice9* device, HMONITOR monitor) = 0;
  // From inside PresentImage.
  virtual HRESULT ChangeD3DDevice(IDirect3DDevice9* device, HMONITOR monitor) = 0;
  // Makes `*count` textures or off-screen surfaces, as the flags say: all or none.
  virtual HRESULT AllocateSurfaceHelper(const VMR9AllocationInfo* info, DWORD* count,
                                        scoped_refptr<IDirect3DSurface9>* surfaces) = 0;

 protected:
  ~IVMRSurfaceAllocatorNotify9() = default;
};
