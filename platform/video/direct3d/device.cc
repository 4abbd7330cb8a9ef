/*
 * Draws in memory: surfaces are pictures, and filling, stretching and drawing change their pixels.
 * CreateSoftwareDevice makes a device and then its own swap chain, whose back buffer becomes the
 * first render target. A draw needs an open scene, a texture, a vertex buffer and the right vertex
 * format, and comes down to scaling a part of the texture into a part of the target. Present
 * passes on to the swap chain. The device's health is copied into its surfaces, so they fail along
 * with it.
 */
#include "platform/video/direct3d/device.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <vector>

#include "platform/video/direct3d/surfaces.h"

namespace video {
namespace {

constexpr DWORD kTexturedVertexFormat = D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1;

// Plain assignment: a raw interface pointer gets no reference of its own here, so callers that
// hand one out pass a detached one.
template <class T, class Value>
HRESULT Give(T* out, const Value& value) {
  if (!out) return D3DERR_INVALIDCALL;
  *out = value;
  return S_OK;
}

// Gives the surface its memory, and the caller the surface.
template <class Interface, class Surface>
HRESULT Finish(scoped_refptr<Surface> surface, UINT width, UINT height, D3DFORMAT format,
               Interface** out) {
  // Checked before Allocate, which would otherwise use up one of the card's surfaces for nobody.
  if (!out) return D3DERR_INVALIDCALL;
  // On failure the caller gets null, and the surface goes with its last reference at the end of
  // this function.
  const HRESULT result = surface->Allocate(width, height, format);
  *out = SUCCEEDED(result) ? surface.Detach() : nullptr;
  return result;
}

// Null unless the surface is one to draw on.
const Picture* RgbPictureOf(IDirect3DSurface9* surface) {
  // Asking for the picture also makes pixels that are still pending, so what is drawn next lands
  // on top of them and isn't replaced by them later.
  const Picture* picture = surface ? &MemorySurface::From(surface)->picture() : nullptr;
  return picture && picture->format == PixelFormat::kRgb32 ? picture : nullptr;
}

// By parts of its sides, 0 to 1.
Picture PartOf(const Picture& picture, float left, float top, float right, float bottom) {
  // From a fraction to the nearest pixel edge, kept inside the picture: 0.25 of 640 is 160, and
  // 1.5 counts as 1 and gives 640.
  const auto at = [](float part, int side) {
    return static_cast<LONG>(std::lround(std::clamp(part, 0.0f, 1.0f) * static_cast<float>(side)));
  };
  return picture.Part({at(left, picture.width), at(top, picture.height), at(right, picture.width),
                       at(bottom, picture.height)});
}

class VertexBuffer : public zenmo::Implements<IDirect3DVertexBuffer9> {
 public:
  // The size is settled here and the vector isn't resized afterwards, so a pointer from Lock stays
  // good for as long as the buffer lives.
  explicit VertexBuffer(UINT size) : bytes(size) {}
  HRESULT Lock(void** out) override { return Give(out, bytes.data()); }
  HRESULT Unlock() override { return S_OK; }

  std::vector<BYTE> bytes;
};

class Device : public zenmo::Implements<IDirect3DDevice9Ex> {
 public:
  explicit Device(const D3DDEVICE_CREATION_PARAMETERS& creation) : creation_(creation) {}

  // Has to succeed before the device is handed out: GetBackBuffer and Present use swap_chain_
  // without a check, and DrawPrimitive counts on a target.
  HRESULT MakeOwnSwapChain(const D3DPRESENT_PARAMETERS& parameters) {
    const HRESULT result = CreateAdditionalSwapChain(&parameters, swap_chain_.Receive());
    return FAILED(result) ? result : swap_chain_->GetBackBuffer(0, target_.Receive());
  }

  HRESULT CheckDeviceState(HWND) override { return health_.state(); }
  HRESULT TestCooperativeLevel() override {
    const HRESULT state = health_.state();
    // A lost device can be replaced at once, so it is reported as ready for that. Hung and removed
    // pass through unchanged.
    return state == D3DERR_DEVICELOST ? D3DERR_DEVICENOTRESET : state;
  }
  HRESULT GetCreationParameters(D3DDEVICE_CREATION_PARAMETERS* out) override {
    return Give(out, creation_);
  }
  HRESULT GetDeviceCaps(D3DCAPS9* out) override { return Give(out, Capabilities()); }
  HRESULT GetDisplayMode(UINT, D3DDISPLAYMODE* out) override { return Give(out, DisplayMode()); }

  HRESULT CreateAdditionalSwapChain(const D3DPRESENT_PARAMETERS* parameters,
                                    IDirect3DSwapChain9** out) override {
    // An unknown format means that of the display, which is X8R8G8B8 too, so both end in the same
    // kind of buffer.
    if (!parameters || (parameters->BackBufferFormat != D3DFMT_UNKNOWN &&
                        parameters->BackBufferFormat != D3DFMT_X8R8G8B8)) {
      return D3DERR_INVALIDCALL;
    }
    return Finish(zenmo::Make<SwapChain>(health_, parameters->hDeviceWindow),
                  parameters->BackBufferWidth, parameters->BackBufferHeight, D3DFMT_X8R8G8B8, out);
  }
  HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD, D3DFORMAT format, D3DPOOL,
                        IDirect3DTexture9** out) override {
    // With the card's limit on, both sides must be powers of two: 1024 by 512 fits, 720 by 576
    // doesn't. Without it, sizes are left to Allocate.
    const bool size_fits = !(Capabilities().TextureCaps & D3DPTEXTURECAPS_POW2) ||
                           (std::has_single_bit(width) && std::has_single_bit(height));
    if (levels != 1 || format != D3DFMT_X8R8G8B8 || !size_fits) return D3DERR_INVALIDCALL;
    return Finish(zenmo::Make<Texture>(health_), width, height, format, out);
  }
  HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL,
                                      IDirect3DSurface9** out) override {
    // The format isn't checked here, as Allocate refuses those that it can't hold.
    return Finish(zenmo::Make<MemorySurface>(health_), width, height, format, out);
  }
  HRESULT CreateVertexBuffer(UINT bytes, DWORD, DWORD, D3DPOOL,
                             IDirect3DVertexBuffer9** out) override {
    // Tests out first, because a buffer that was already detached would leak if Give then refused.
    return out ? Give(out, zenmo::Make<VertexBuffer>(bytes).Detach()) : D3DERR_INVALIDCALL;
  }

  HRESULT GetBackBuffer(UINT swap_chain, UINT index, IDirect3DSurface9** out) override {
    return swap_chain == 0 ? swap_chain_->GetBackBuffer(index, out) : D3DERR_INVALIDCALL;
  }
  HRESULT GetRenderTarget(DWORD index, IDirect3DSurface9** out) override {
    // The copy of target_ adds a reference, and Detach passes that one to the caller while the
    // device keeps its own.
    return index == 0 && out ? Give(out, scoped_refptr(target_).Detach()) : D3DERR_INVALIDCALL;
  }
  HRESULT SetRenderTarget(DWORD index, IDirect3DSurface9* target) override {
    // Null and YUV surfaces are refused and leave the old target in place. DrawPrimitive relies on
    // this when it uses the target's picture unchecked.
    return index == 0 && RgbPictureOf(target) ? Give(&target_, target) : D3DERR_INVALIDCALL;
  }

  HRESULT ColorFill(IDirect3DSurface9* surface, DWORD colour) override {
    const Picture* picture = RgbPictureOf(surface);
    if (!picture) return D3DERR_INVALIDCALL;
    FillPixels(*picture, colour);
    return S_OK;
  }
  HRESULT StretchRect(IDirect3DSurface9* from, IDirect3DSurface9* to, DWORD) override {
    const Picture* target = RgbPictureOf(to);
    if (!from || !target) return D3DERR_INVALIDCALL;
    MemorySurface* source = MemorySurface::From(from);
    // The source may be YUV, but it must belong to a device that still works; its failure is
    // passed on as it is.
    if (FAILED(source->device_state())) return source->device_state();
    return stretcher_.Convert(source->picture(), *target) ? S_OK : E_FAIL;
  }
  HRESULT GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* to) override {
    // Goes through the scaler, so the two sizes may differ, and the destination has to be
    // X8R8G8B8.
    return StretchRect(target, to, D3DTEXF_NONE);
  }

  HRESULT SetRenderState(D3DRENDERSTATETYPE, DWORD) override { return S_OK; }
  HRESULT SetSamplerState(DWORD, D3DSAMPLERSTATETYPE, DWORD) override { return S_OK; }

  HRESULT Clear(DWORD colour) override { return ColorFill(target_.get(), colour); }
  HRESULT BeginScene() override {
    // A second BeginScene fails but leaves the scene open, so one EndScene still closes it.
    return std::exchange(in_scene_, true) ? D3DERR_INVALIDCALL : S_OK;
  }
  HRESULT EndScene() override {
    return std::exchange(in_scene_, false) ? S_OK : D3DERR_INVALIDCALL;
  }
  HRESULT SetTexture(DWORD stage, IDirect3DTexture9* texture) override {
    // Null is accepted and takes the texture away; draws then fail until another one is set.
    return stage == 0 ? Give(&texture_, static_cast<Texture*>(texture)) : D3DERR_INVALIDCALL;
  }
  HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* vertices, UINT offset,
                          UINT stride) override {
    // Only tightly packed vertices from the start of the buffer, since DrawPrimitive copies them
    // as an array of TexturedVertex.
    if (stream != 0 || offset != 0 || stride != sizeof(TexturedVertex)) return D3DERR_INVALIDCALL;
    return Give(&vertices_, static_cast<VertexBuffer*>(vertices));
  }
  // Takes any format; a wrong one shows only when DrawPrimitive refuses it.
  HRESULT SetFVF(DWORD format) override { return Give(&vertex_format_, format); }
  HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT first_vertex, UINT count) override;
  HRESULT Present(const RECT* source, const RECT* destination, HWND window) override {
    return swap_chain_->Present(source, destination, window);
  }

 private:
  const D3DDEVICE_CREATION_PARAMETERS creation_;
  // Notes the card's failure count when the device is made; any later failure makes the two
  // differ.
  const DeviceHealth health_;
  scoped_refptr<IDirect3DSwapChain9> swap_chain_;
  scoped_refptr<IDirect3DSurface9> target_;
  scoped_refptr<Texture> texture_;
  scoped_refptr<VertexBuffer> vertices_;
  DWORD vertex_format_ = 0;
  bool in_scene_ = false;
  PictureScaler stretcher_;
  PictureScaler sampler_;
};

// Nothing is rasterised: the first and the last vertex give opposite corners of an upright
// rectangle, and the two between them, like the colours, aren't looked at.
HRESULT Device::DrawPrimitive(D3DPRIMITIVETYPE, UINT first_vertex, UINT count) {
  TexturedVertex quad[4];
  // Two triangles in a strip share four vertices, so the buffer must hold at least 4 * 24 = 96
  // bytes.
  if (!in_scene_ || !texture_ || !vertices_ || vertex_format_ != kTexturedVertexFormat ||
      first_vertex != 0 || count != 2 || vertices_->bytes.size() < sizeof(quad)) {
    return D3DERR_INVALIDCALL;
  }
  if (FAILED(texture_->device_state())) return S_OK;  // Present tells
  std::memcpy(quad, vertices_->bytes.data(), sizeof(quad));
  const TexturedVertex &first = quad[0], &last = quad[3];
  const Picture from = PartOf(texture_->picture(), first.u, first.v, last.u, last.v);
  // Positions run from -1 to 1 with y upwards, pixels from the top down, hence the turned sign of
  // y. On a target of 640 by 480, x = -0.5 becomes 0.25 and so column 160, and y = 0.5 becomes
  // 0.25 and so row 120.
  const Picture to = PartOf(*RgbPictureOf(target_.get()), (1 + first.x) / 2, (1 - first.y) / 2,
                            (1 + last.x) / 2, (1 - last.y) / 2);
  sampler_.Convert(from, to);  // a quad without area draws nothing
  return S_OK;
}

}  // namespace

// Expects a non-null out, which CreateDeviceEx has checked. On failure out isn't written.
HRESULT CreateSoftwareDevice(const D3DDEVICE_CREATION_PARAMETERS& creation,
                             const D3DPRESENT_PARAMETERS& parameters, IDirect3DDevice9Ex** out) {
  auto device = zenmo::Make<Device>(creation);
  const HRESULT result = device->MakeOwnSwapChain(parameters);
  if (FAILED(result)) return result;
  // Counts just the devices that also got their swap chain.
  ++GraphicsCard::Get().devices_made;
  *out = device.Detach();
  return S_OK;
}

}  // namespace video
