// A Direct3D device that draws with libswscale.
#pragma once

#include "platform/video/direct3d/direct3d.h"

namespace video {

HRESULT CreateSoftwareDevice(const D3DDEVICE_CREATION_PARAMETERS& creation,
                             const D3DPRESENT_PARAMETERS& parameters, IDirect3DDevice9Ex** out);

}  // namespace video
