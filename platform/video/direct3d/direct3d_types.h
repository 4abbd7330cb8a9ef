// The numbers and records of Direct3D 9.
#pragma once

#include "platform/shared/include/messages.h"
#include "platform/video/pixels/picture.h"

using HMONITOR = void*;

// Direct3DCreate9Ex makes an object for this version alone.
inline constexpr UINT D3D_SDK_VERSION = 32;

// These codes have the top bit set, so FAILED is true for each of them.
inline constexpr HRESULT D3DERR_OUTOFVIDEOMEMORY = ResultCode(0x8876017C);
inline constexpr HRESULT D3DERR_DEVICELOST = ResultCode(0x88760868);
// What TestCooperativeLevel says in place of D3DERR_DEVICELOST.
inline constexpr HRESULT D3DERR_DEVICENOTRESET = ResultCode(0x88760869);
inline constexpr HRESULT D3DERR_NOTAVAILABLE = ResultCode(0x8876086A);
inline constexpr HRESULT D3DERR_INVALIDCALL = ResultCode(0x8876086C);
inline constexpr HRESULT D3DERR_DEVICEREMOVED = ResultCode(0x88760870);
inline constexpr HRESULT D3DERR_DEVICEHUNG = ResultCode(0x88760874);

// The YUV formats are their four-character codes, from which Allocate finds the pixel format.
// X8R8G8B8 is a plain number and is matched by itself there.
enum D3DFORMAT : uint32_t {
  D3DFMT_UNKNOWN = 0,  // for a back buffer: that of the display
  D3DFMT_X8R8G8B8 = 22,
  D3DFMT_NV12 = FourCC("NV12"),
  D3DFMT_YV12 = FourCC("YV12"),
  D3DFMT_YUY2 = FourCC("YUY2"),
};
// The device takes a pool with each resource and ignores it: everything lies in ordinary memory.
enum D3DPOOL { D3DPOOL_DEFAULT, D3DPOOL_MANAGED, D3DPOOL_SYSTEMMEM };
enum D3DDEVTYPE { D3DDEVTYPE_HAL = 1 };
enum D3DSWAPEFFECT { D3DSWAPEFFECT_COPY = 3 };
enum D3DPRIMITIVETYPE { D3DPT_TRIANGLESTRIP = 5 };

enum D3DRENDERSTATETYPE {
  D3DRS_ZENABLE = 7,
  D3DRS_ALPHATESTENABLE = 15,
  D3DRS_CULLMODE = 22,
  D3DRS_ALPHABLENDENABLE = 27,
  D3DRS_STENCILENABLE = 52,
  D3DRS_LIGHTING = 137,
  D3DRS_COLORWRITEENABLE = 168,
  D3DRS_SCISSORTESTENABLE = 174,
};
enum D3DSAMPLERSTATETYPE {
  D3DSAMP_ADDRESSU = 1,
  D3DSAMP_ADDRESSV = 2,
  D3DSAMP_MAGFILTER = 5,
  D3DSAMP_MINFILTER = 6,
  D3DSAMP_MIPFILTER = 7,
};
inline constexpr DWORD D3DCULL_NONE = 1;
inline constexpr DWORD D3DTADDRESS_CLAMP = 3;
inline constexpr DWORD D3DTEXF_NONE = 0;
inline constexpr DWORD D3DTEXF_LINEAR = 2;

// Together 0x2, 0x40 and 0x100 make 0x142, the one vertex format that DrawPrimitive accepts.
inline constexpr DWORD D3DFVF_XYZ = 0x2;
inline constexpr DWORD D3DFVF_DIFFUSE = 0x40;
inline constexpr DWORD D3DFVF_TEX1 = 0x100;

// A vertex of those three. The render target reaches from (-1, 1) to (1, -1).
struct TexturedVertex {
  // The order of the fields is fixed by the vertex format: position, colour, texture coordinates.
  float x, y, z;
  DWORD colour;
  // From 0 to 1 across the texture, starting at the top left; DrawPrimitive clamps what lies
  // outside.
  float u, v;
};
// 12 bytes of position, 4 of colour and 8 of texture coordinates, without padding. SetStreamSource
// demands this stride, and DrawPrimitive copies the bytes straight into these records.
static_assert(sizeof(TexturedVertex) == 24);

inline constexpr DWORD D3DUSAGE_RENDERTARGET = 1;
inline constexpr DWORD D3DUSAGE_WRITEONLY = 8;
inline constexpr DWORD D3DLOCK_READONLY = 0x10;

inline constexpr DWORD D3DCREATE_FPU_PRESERVE = 0x2;
inline constexpr DWORD D3DCREATE_MULTITHREADED = 0x4;
inline constexpr DWORD D3DCREATE_SOFTWARE_VERTEXPROCESSING = 0x20;
inline constexpr DWORD D3DCREATE_HARDWARE_VERTEXPROCESSING = 0x40;
inline constexpr DWORD D3DCREATE_NOWINDOWCHANGES = 0x800;

inline constexpr DWORD D3DPRESENTFLAG_LOCKABLE_BACKBUFFER = 0x1;
inline constexpr DWORD D3DPRESENTFLAG_VIDEO = 0x10;
inline constexpr UINT D3DPRESENT_INTERVAL_DEFAULT = 0;
inline constexpr UINT D3DPRESENT_INTERVAL_ONE = 1;

// The software device reads the size, the format and the window; the other fields don't change
// what it does.
struct D3DPRESENT_PARAMETERS {
  UINT BackBufferWidth = 0;
  UINT BackBufferHeight = 0;
  D3DFORMAT BackBufferFormat = D3DFMT_UNKNOWN;
  D3DSWAPEFFECT SwapEffect = D3DSWAPEFFECT_COPY;
  // Where Present draws when it is called with a null window.
  HWND hDeviceWindow = nullptr;
  BOOL Windowed = TRUE;
  DWORD Flags = 0;
  UINT PresentationInterval = D3DPRESENT_INTERVAL_DEFAULT;
};

inline constexpr DWORD D3DDEVCAPS_HWTRANSFORMANDLIGHT = 0x10000;
// When set, CreateTexture refuses sides that aren't powers of two.
inline constexpr DWORD D3DPTEXTURECAPS_POW2 = 0x2;

struct D3DCAPS9 {
  // Reported as 0, so without hardware transform and lighting.
  DWORD DevCaps;
  DWORD TextureCaps;
};

struct D3DDISPLAYMODE {
  UINT Width;
  UINT Height;
  D3DFORMAT Format;
};

struct D3DDEVICE_CREATION_PARAMETERS {
  UINT AdapterOrdinal;
  D3DDEVTYPE DeviceType;
};

struct D3DSURFACE_DESC {
  D3DFORMAT Format;
  UINT Width;
  UINT Height;
};

struct D3DLOCKED_RECT {
  // Bytes from the start of one row to the next, which can be more than the pixels of a row take
  // up. For planar formats it is that of the first plane.
  int Pitch;
  void* pBits;
};
