/*
 * Draws a texture as a rectangle of two triangles on a Direct3D 9 device. Init sets the device's
 * states and creates the vertex buffer, and has to succeed before Draw can work. SetTextureExtent
 * changes just the vertices kept in memory, which Draw copies into the buffer each time.
 */
#include "playcore/video/vmr9/plane_scene.h"

#include <cstring>

namespace playcore {
namespace {

// Describes the memory layout of TexturedVertex: position, colour, one pair of texture
// coordinates. The two have to change together.
constexpr DWORD kVertexFormat = D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1;
constexpr DWORD kOpaqueBlack = 0xFF000000;

constexpr std::pair<D3DRENDERSTATETYPE, DWORD> kRenderStates[] = {
    {D3DRS_CULLMODE, D3DCULL_NONE},   {D3DRS_LIGHTING, FALSE},
    {D3DRS_ZENABLE, FALSE},           {D3DRS_STENCILENABLE, FALSE},
    {D3DRS_ALPHABLENDENABLE, FALSE},  {D3DRS_ALPHATESTENABLE, FALSE},
    {D3DRS_SCISSORTESTENABLE, FALSE}, {D3DRS_COLORWRITEENABLE, 0xF},
};

// Clamping keeps the linear filter from mixing in the opposite edge at the border.
constexpr std::pair<D3DSAMPLERSTATETYPE, DWORD> kSamplerStates[] = {
    {D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP}, {D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP},
    {D3DSAMP_MAGFILTER, D3DTEXF_LINEAR},   {D3DSAMP_MINFILTER, D3DTEXF_LINEAR},
    {D3DSAMP_MIPFILTER, D3DTEXF_LINEAR},
};

}  // namespace

HRESULT PlaneScene::Init(IDirect3DDevice9* device) {
  if (!device) return E_POINTER;
  HRESULT result = S_OK;
  for (const auto& [state, value] : kRenderStates) {
    // After the first failure the remaining states are skipped and that error is kept.
    if (SUCCEEDED(result)) result = device->SetRenderState(state, value);
  }
  for (const auto& [state, value] : kSamplerStates) {
    if (SUCCEEDED(result)) result = device->SetSamplerState(0, state, value);
  }
  if (FAILED(result)) return result;
  result = device->CreateVertexBuffer(sizeof(vertices_), D3DUSAGE_WRITEONLY, kVertexFormat,
                                      D3DPOOL_MANAGED, vertex_buffer_.Receive());
  // Fetched as a check that the device has one, and released on return.
  scoped_refptr<IDirect3DSurface9> back_buffer;
  return FAILED(result) ? result : device->GetBackBuffer(0, 0, back_buffer.Receive());
}

void PlaneScene::SetTextureExtent(float u, float v) {
  // Vertices 2 and 3 form the right edge of the texture, 1 and 3 the lower one. A picture 720 wide
  // in a texture of 1024 needs u = 720 / 1024 = 0.703125.
  vertices_[2].u = vertices_[3].u = u;
  vertices_[1].v = vertices_[3].v = v;
}

HRESULT PlaneScene::Draw(IDirect3DDevice9* device, IDirect3DTexture9* texture) {
  if (!device || !texture) return E_POINTER;
  if (!vertex_buffer_) return D3DERR_INVALIDCALL;
  void* memory = nullptr;
  HRESULT result = vertex_buffer_->Lock(&memory);
  if (FAILED(result)) return result;
  std::memcpy(memory, vertices_, sizeof(vertices_));
  result = vertex_buffer_->Unlock();
  if (SUCCEEDED(result)) result = device->Clear(kOpaqueBlack);
  if (SUCCEEDED(result)) result = device->BeginScene();
  // No scene is open yet on this way out, so there is none to end.
  if (FAILED(result)) return result;

  result = device->SetTexture(0, texture);
  if (SUCCEEDED(result)) {
    result = device->SetStreamSource(0, vertex_buffer_.get(), 0, sizeof(TexturedVertex));
  }
  if (SUCCEEDED(result)) result = device->SetFVF(kVertexFormat);
  if (SUCCEEDED(result)) result = device->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
  // The device would otherwise keep a reference to the texture.
  if (SUCCEEDED(result)) result = device->SetTexture(0, nullptr);
  // A scene that stays open would refuse all later ones.
  const HRESULT ended = device->EndScene();
  // The first error counts; that of EndScene is returned if the drawing went well.
  return FAILED(result) ? result : ended;
}

}  // namespace playcore
