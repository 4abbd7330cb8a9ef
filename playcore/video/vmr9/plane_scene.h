// One textured quad over the whole render target.
#pragma once

#include "platform/video/direct3d/direct3d.h"

namespace playcore {

class PlaneScene {
 public:
  // For each new device, before Draw.
  HRESULT Init(IDirect3DDevice9* device);
  // How much of the texture is shown, from its top-left corner: 1 is all of a side.
  void SetTextureExtent(float u, float v);
  HRESULT Draw(IDirect3DDevice9* device, IDirect3DTexture9* texture);

 private:
  static constexpr DWORD kWhite = 0xFFFFFFFF;

  TexturedVertex vertices_[4] = {{-1, 1, 0, kWhite, 0, 0},
                                 {-1, -1, 0, kWhite, 0, 1},
                                 {1, 1, 0, kWhite, 1, 0},
                                 {1, -1, 0, kWhite, 1, 1}};
  scoped_refptr<IDirect3DVertexBuffer9> vertex_buffer_;
};

}  // namespace playcore
