// The little of Direct3D 9 that shows video, done in software: a surface is memory.
//
// Any thread may call, but one at a time for a device and for each surface. Once a device
// is lost its surfaces show nothing any more.
#pragma once

#include "platform/base/ref_counted.h"
#include "platform/shared/include/window.h"
#include "platform/video/direct3d/direct3d_types.h"
#include "platform/win32/unknown.h"

struct IDirect3DSurface9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("0CFBAF3A-9FF6-429A-99B3-A2796AF8B89B");

  // The swap chain or the texture that it belongs to.
  virtual HRESULT GetContainer(REFIID iid, void** out) = 0;
  virtual HRESULT GetDesc(D3DSURFACE_DESC* out) = 0;
  // The whole surface.
  virtual HRESULT LockRect(D3DLOCKED_RECT* out, DWORD flags) = 0;
  virtual HRESULT UnlockRect() = 0;

 protected:
  ~IDirect3DSurface9() = default;
};

struct IDirect3DTexture9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("85C31227-3DE5-4F00-9B3A-F11AC38C18B5");

  virtual HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** out) = 0;

 protected:
  ~IDirect3DTexture9() = default;
};

struct IDirect3DSwapChain9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("794950F2-ADFC-458A-905E-10A10B0B503B");

  virtual HRESULT GetBackBuffer(UINT index, IDirect3DSurface9** out) = 0;
  // Scales the back buffer into the window. Null stands for all of the buffer, all of the
  // window, and the window of the parameters.
  virtual HRESULT Present(const RECT* source, const RECT* destination, HWND window) = 0;

 protected:
  ~IDirect3DSwapChain9() = default;
};

struct IDirect3DVertexBuffer9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("B64BB1B5-FD70-4DF6-BF91-19D0A12455E3");

  // The whole buffer.
  virtual HRESULT Lock(void** out) = 0;
  virtual HRESULT Unlock() = 0;

 protected:
  ~IDirect3DVertexBuffer9() = default;
};

struct IDirect3DDevice9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("D0223B96-BF7A-43FD-92BD-A43B0D82B9EB");

  // D3DERR_DEVICENOTRESET when it is lost and another one can be made.
  virtual HRESULT TestCooperativeLevel() = 0;
  virtual HRESULT GetCreationParameters(D3DDEVICE_CREATION_PARAMETERS* out) = 0;
  virtual HRESULT GetDeviceCaps(D3DCAPS9* out) = 0;
  virtual HRESULT GetDisplayMode(UINT swap_chain, D3DDISPLAYMODE* out) = 0;

  // Swap chains and textures are X8R8G8B8; off screen a surface may be YUV, too.
  virtual HRESULT CreateAdditionalSwapChain(const D3DPRESENT_PARAMETERS* parameters,
                                            IDirect3DSwapChain9** out) = 0;
  virtual HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format,
                                D3DPOOL pool, IDirect3DTexture9** out) = 0;
  virtual HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format,
                                              D3DPOOL pool, IDirect3DSurface9** out) = 0;
  virtual HRESULT CreateVertexBuffer(UINT bytes, DWORD usage, DWORD format, D3DPOOL pool,
                                     IDirect3DVertexBuffer9** out) = 0;

  virtual HRESULT GetBackBuffer(UINT swap_chain, UINT index, IDirect3DSurface9** out) = 0;
  virtual HRESULT GetRenderTarget(DWORD index, IDirect3DSurface9** out) = 0;
  virtual HRESULT SetRenderTarget(DWORD index, IDirect3DSurface9* target) = 0;

  // Whole surfaces. StretchRect converts and scales into X8R8G8B8.
  virtual HRESULT ColorFill(IDirect3DSurface9* surface, DWORD colour) = 0;
  virtual HRESULT StretchRect(IDirect3DSurface9* from, IDirect3DSurface9* to, DWORD filter) = 0;
  virtual HRESULT GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* to) = 0;

  // States are accepted and ignored.
  virtual HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD value) = 0;
  virtual HRESULT SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE state, DWORD value) = 0;

  // The render target.
  virtual HRESULT Clear(DWORD colour) = 0;
  virtual HRESULT BeginScene() = 0;
  virtual HRESULT EndScene() = 0;
  virtual HRESULT SetTexture(DWORD stage, IDirect3DTexture9* texture) = 0;
  virtual HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* vertices, UINT offset,
                                  UINT stride) = 0;
  virtual HRESULT SetFVF(DWORD format) = 0;
  // Draws one upright textured quad: a strip of two triangles from the top left to the
  // bottom right, whose vertices have a position, a colour and texture coordinates.
  virtual HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT first_vertex, UINT count) = 0;
  // Of the device's own swap chain.
  virtual HRESULT Present(const RECT* source, const RECT* destination, HWND window) = 0;

 protected:
  ~IDirect3DDevice9() = default;
};

struct IDirect3DDevice9Ex : IDirect3DDevice9 {
  // S_OK, or how it has failed.
  virtual HRESULT CheckDeviceState(HWND window) = 0;

 protected:
  ~IDirect3DDevice9Ex() = default;
};

struct IDirect3D9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("81BDCBCA-64D4-426D-AE8D-AD0147F4275C");

  virtual UINT GetAdapterCount() = 0;
  // Null when there is no such adapter.
  virtual HMONITOR GetAdapterMonitor(UINT adapter) = 0;
  virtual HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* out) = 0;
  virtual HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* out) = 0;
  // Whether a back buffer can have that format.
  virtual HRESULT CheckDeviceType(UINT adapter, D3DDEVTYPE type, D3DFORMAT display,
                                  D3DFORMAT back_buffer, BOOL windowed) = 0;
  virtual HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND window, DWORD flags,
                               const D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice9** out) = 0;

 protected:
  ~IDirect3D9() = default;
};

struct IDirect3D9Ex : IDirect3D9 {
  virtual HRESULT CreateDeviceEx(UINT adapter, D3DDEVTYPE type, HWND window, DWORD flags,
                                 const D3DPRESENT_PARAMETERS* parameters,
                                 IDirect3DDevice9Ex** out) = 0;

 protected:
  ~IDirect3D9Ex() = default;
};

// Holds the device that a presenter shares with its mixer.
struct IDirect3DDeviceManager9 : IUnknown {
  static constexpr IID kIid = GUID::Parse("A0CADE0F-06D5-4CF4-A1C7-F3CDD725AA75");

  // E_INVALIDARG for another token than that of its creation.
  virtual HRESULT ResetDevice(IDirect3DDevice9* device, UINT token) = 0;

 protected:
  ~IDirect3DDeviceManager9() = default;
};

// With one reference; null for another version.
IDirect3D9* Direct3DCreate9(UINT version);
HRESULT Direct3DCreate9Ex(UINT version, IDirect3D9Ex** out);
HRESULT DXVA2CreateDirect3DDeviceManager9(UINT* token, IDirect3DDeviceManager9** out);

// The nearest one, also for a null or dead window.
HMONITOR MonitorFromWindow(HWND window);
