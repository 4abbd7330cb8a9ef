// The interfaces of VMR-7 and VMR-9.
//
// Most are twins that differ in nothing but their id. Such a pair is one type here: kIid
// is VMR-7's id, and kIid9 that of VMR-9.
#pragma once

#include "platform/base/ref_counted.h"
#include "platform/video/pixels/picture.h"
#include "platform/win32/unknown.h"

enum class VmrVersion { k7, k9 };

template <class Twin>
constexpr IID IidOf(VmrVersion version) {
  return version == VmrVersion::k9 ? Twin::kIid9 : Twin::kIid;
}

// Null when the object, which may be null, doesn't answer that twin.
template <class Twin>
scoped_refptr<Twin> QueryVmr(IUnknown* object, VmrVersion version) {
  scoped_refptr<Twin> face;
  if (object) object->QueryInterface(IidOf<Twin>(version), face.ReceiveVoid());
  return face;
}
// VMR-9's, or else VMR-7's.
template <class Twin>
scoped_refptr<Twin> QueryVmr(IUnknown* object) {
  scoped_refptr<Twin> face = QueryVmr<Twin>(object, VmrVersion::k9);
  return face ? face : QueryVmr<Twin>(object, VmrVersion::k7);
}

// In a window of its own, in the host's window, or through an allocator-presenter.
enum VMRMode : DWORD { VMRMode_Windowed = 1, VMRMode_Windowless = 2, VMRMode_Renderless = 4 };

struct IVMRFilterConfig : IUnknown {
  static constexpr IID kIid = GUID::Parse("9E5530C5-7034-48B4-BB46-0B8A6EFC8E36");
  static constexpr IID kIid9 = GUID::Parse("5A804648-4F66-4867-9C43-4F5C822CF1B8");

  // Once, before the connection. Only a windowed renderer answers IVideoWindow, and only
  // the others IVMRWindowlessControl.
  virtual HRESULT SetRenderingMode(VMRMode mode) = 0;

 protected:
  ~IVMRFilterConfig() = default;
};

inline constexpr DWORD VMR_ARMODE_LETTER_BOX = 1;

// Any thread may call.
struct IVMRWindowlessControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("0EB1088C-4DCD-46F0-878F-39DAE86A51B7");
  static constexpr IID kIid9 = GUID::Parse("8F537D09-F85E-4414-B23B-502E54C79927");

  // Any of the four may be null.
  virtual HRESULT GetNativeVideoSize(LONG* width, LONG* height, LONG* aspect_x, LONG* aspect_y) = 0;
  // For what is drawn from now on. Either may be null.
  virtual HRESULT SetVideoPosition(const RECT* source, const RECT* destination) = 0;
  virtual HRESULT SetAspectRatioMode(DWORD mode) = 0;
  virtual HRESULT SetVideoClippingWindow(HWND window) = 0;
  virtual HRESULT RepaintVideo(HWND window) = 0;
  // A packed bitmap in task memory. A filter waits as IBasicVideo does.
  virtual HRESULT GetCurrentImage(BYTE** bitmap) = 0;

 protected:
  ~IVMRWindowlessControl() = default;
};

// ---- A renderless VMR-7

struct IVMRAspectRatioControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("EDE80B5C-BAD6-4623-B537-65586C9F8DFD");

  virtual HRESULT SetAspectRatioMode(DWORD mode) = 0;

 protected:
  ~IVMRAspectRatioControl() = default;
};

struct IVMRSurfaceAllocatorNotify;

struct IVMRSurfaceAllocator : IUnknown {
  static constexpr IID kIid = GUID::Parse("31CE832E-4484-458B-8CCA-F4D7E3DB0B52");

  virtual HRESULT AdviseNotify(IVMRSurfaceAllocatorNotify* notify) = 0;

 protected:
  ~IVMRSurfaceAllocator() = default;
};

struct IVMRSurfaceAllocatorNotify : IUnknown {
  static constexpr IID kIid = GUID::Parse("AADA05A8-5A4E-4729-AF0B-CEA27AED51E2");

  // Takes the system's allocator-presenter alone.
  virtual HRESULT AdviseSurfaceAllocator(uintptr_t user, IVMRSurfaceAllocator* allocator) = 0;

 protected:
  ~IVMRSurfaceAllocatorNotify() = default;
};

// ---- What other renderers of the family may offer; those of this platform don't

struct VMRFrequency {
  DWORD dwNumerator;
  DWORD dwDenominator;
};

struct VMRVideoDesc {
  DWORD dwSize;
  DWORD dwSampleWidth;
  DWORD dwSampleHeight;
  DWORD SampleFormat;
  DWORD dwFourCC;
  VMRFrequency InputSampleFreq;
  VMRFrequency OutputFrameFreq;
};
static_assert(sizeof(VMRVideoDesc) == 36);

inline constexpr DWORD DeinterlaceTech_BOBLineReplicate = 1;

struct VMRDeinterlaceCaps {
  DWORD dwSize;
  DWORD dwNumPreviousOutputFrames;
  DWORD dwNumForwardRefSamples;
  DWORD dwNumBackwardRefSamples;
  DWORD DeinterlaceTechnology;
};
static_assert(sizeof(VMRDeinterlaceCaps) == 20);

struct IVMRDeinterlaceControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("BB057577-0DB8-4E6A-87A7-1A8C9A505A0F");
  static constexpr IID kIid9 = GUID::Parse("A215FB8D-13C2-4F7F-993C-003D6271A459");

  // Without `modes` it only counts them.
  virtual HRESULT GetNumberOfDeinterlaceModes(const VMRVideoDesc* video, DWORD* count,
                                              GUID* modes) = 0;
  virtual HRESULT GetDeinterlaceModeCaps(const GUID* mode, const VMRVideoDesc* video,
                                         VMRDeinterlaceCaps* caps) = 0;
  virtual HRESULT SetDeinterlaceMode(DWORD stream, const GUID* mode) = 0;

 protected:
  ~IVMRDeinterlaceControl() = default;
};

// In parts of the picture, 0 to 1.
struct NormalizedRect {
  float left;
  float top;
  float right;
  float bottom;

  bool operator==(const NormalizedRect&) const = default;
};

// The pixels are given, not a surface of Direct3D.
inline constexpr DWORD VMRAlphaBitmap_Pixels = 2;

struct VMRAlphaBitmap {
  DWORD dwFlags;
  const video::Picture* bitmap;  // read during the call
  RECT rSrc;
  NormalizedRect rDest;
  float fAlpha;
  DWORD clrSrcKey;
  DWORD dwFilterMode;
};

struct IVMRMixerBitmap : IUnknown {
  static constexpr IID kIid = GUID::Parse("1E673275-0257-40AA-AF20-7C608D4A0428");
  static constexpr IID kIid9 = GUID::Parse("CED175E5-1935-4820-81BD-FF6AD00C9108");

  virtual HRESULT SetAlphaBitmap(const VMRAlphaBitmap* bitmap) = 0;
  virtual HRESULT GetAlphaBitmapParameters(VMRAlphaBitmap* out) = 0;
  virtual HRESULT UpdateAlphaBitmapParameters(const VMRAlphaBitmap* bitmap) = 0;

 protected:
  ~IVMRMixerBitmap() = default;
};
