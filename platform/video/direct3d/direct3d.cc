/*
 * The way into the library: it lists adapters with their monitors, and makes devices and device
 * managers. Direct3DCreate9Ex gives out the root object, whose CreateDevice goes through
 * CreateDeviceEx, which checks the arguments and leaves the work to CreateSoftwareDevice.
 * Adapters, display mode and abilities are asked of the shared GraphicsCard at each call, so the
 * answers can change between calls.
 */
#include "platform/video/direct3d/direct3d.h"

#include "common/unknown.h"
#include "platform/video/direct3d/device.h"
#include "platform/video/direct3d/graphics_card.h"

namespace {

// One more than the index, so that the monitor of adapter 0 isn't null: 0 gives 1, and 1 gives 2.
HMONITOR Monitor(UINT index) { return reinterpret_cast<HMONITOR>(uintptr_t{index} + 1); }

class Direct3D : public zenmo::Implements<IDirect3D9Ex> {
 public:
  UINT GetAdapterCount() override { return video::GraphicsCard::Get().adapters; }
  HMONITOR GetAdapterMonitor(UINT adapter) override {
    return Has(adapter) ? Monitor(adapter) : nullptr;
  }
  HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* out) override {
    if (!Has(adapter) || !out) return D3DERR_INVALIDCALL;
    *out = video::DisplayMode();
    return S_OK;
  }
  HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE, D3DCAPS9* out) override {
    if (!Has(adapter) || !out) return D3DERR_INVALIDCALL;
    *out = video::Capabilities();
    return S_OK;
  }
  HRESULT CheckDeviceType(UINT adapter, D3DDEVTYPE, D3DFORMAT, D3DFORMAT back_buffer,
                          BOOL) override {
    if (!Has(adapter)) return D3DERR_INVALIDCALL;
    return back_buffer == D3DFMT_X8R8G8B8 ? S_OK : D3DERR_NOTAVAILABLE;
  }
  HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND window, DWORD flags,
                       const D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice9** out) override {
    if (!out) return D3DERR_INVALIDCALL;
    // A pointer of its own, as the address of a base pointer can't stand in for one to the derived
    // type. It starts as null, which is what the caller gets on failure.
    IDirect3DDevice9Ex* device = nullptr;
    const HRESULT result = CreateDeviceEx(adapter, type, window, flags, parameters, &device);
    *out = device;
    return result;
  }
  HRESULT CreateDeviceEx(UINT adapter, D3DDEVTYPE type, HWND, DWORD,
                         const D3DPRESENT_PARAMETERS* parameters,
                         IDirect3DDevice9Ex** out) override {
    if (!Has(adapter) || !parameters || !out) return D3DERR_INVALIDCALL;
    // The window argument and the flags aren't passed on: the device presents to the window in the
    // parameters.
    return video::CreateSoftwareDevice({adapter, type}, *parameters, out);
  }

 private:
  bool Has(UINT adapter) { return adapter < GetAdapterCount(); }
};

class DeviceManager : public zenmo::Implements<IDirect3DDeviceManager9> {
 public:
  explicit DeviceManager(UINT token) : token_(token) {}

  HRESULT ResetDevice(IDirect3DDevice9* device, UINT token) override {
    // The token shows that the caller is the one who made the manager, or was told by it.
    if (!device || token != token_) return E_INVALIDARG;
    // Takes a reference to the new device and drops that to the one before.
    device_ = device;
    return S_OK;
  }

 private:
  const UINT token_;
  scoped_refptr<IDirect3DDevice9> device_;
};

}  // namespace

IDirect3D9* Direct3DCreate9(UINT version) {
  IDirect3D9Ex* d3d = nullptr;
  // The result can be ignored, since d3d stays null for a wrong version.
  Direct3DCreate9Ex(version, &d3d);
  return d3d;
}

HRESULT Direct3DCreate9Ex(UINT version, IDirect3D9Ex** out) {
  if (!out) return E_POINTER;
  *out = version == D3D_SDK_VERSION ? zenmo::Make<Direct3D>().Detach() : nullptr;
  return *out ? S_OK : D3DERR_NOTAVAILABLE;
}

HRESULT DXVA2CreateDirect3DDeviceManager9(UINT* token, IDirect3DDeviceManager9** out) {
  // Atomic, so managers made on several threads get different tokens. The first is 1.
  static std::atomic<UINT> last_token{0};
  if (!token || !out) return E_POINTER;
  *token = ++last_token;
  *out = zenmo::Make<DeviceManager>(*token).Detach();
  return S_OK;
}

HMONITOR MonitorFromWindow(HWND window) {
  // The comparison serves as the index: true is 1, the second monitor. Null is tested by itself
  // because window_on_second_monitor starts as null and would match it.
  return Monitor(window && window == video::GraphicsCard::Get().window_on_second_monitor);
}
