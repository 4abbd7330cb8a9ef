// The little of Media Foundation that passes between the EVR's mixer and a presenter:
// media types, and samples over surfaces. One thread at a time changes such an object.
#pragma once

#include "platform/video/direct3d/direct3d.h"

inline constexpr HRESULT MF_E_BUFFERTOOSMALL = ResultCode(0xC00D36B1);
inline constexpr HRESULT MF_E_INVALIDREQUEST = ResultCode(0xC00D36B2);
inline constexpr HRESULT MF_E_INVALIDMEDIATYPE = ResultCode(0xC00D36B4);
inline constexpr HRESULT MF_E_NO_MORE_TYPES = ResultCode(0xC00D36B9);
inline constexpr HRESULT MF_E_UNSUPPORTED_SERVICE = ResultCode(0xC00D36BA);
inline constexpr HRESULT MF_E_INVALIDTYPE = ResultCode(0xC00D36BD);
inline constexpr HRESULT MF_E_NO_SAMPLE_TIMESTAMP = ResultCode(0xC00D36C8);
inline constexpr HRESULT MF_E_ATTRIBUTENOTFOUND = ResultCode(0xC00D36E6);
inline constexpr HRESULT MF_E_SHUTDOWN = ResultCode(0xC00D3E85);
inline constexpr HRESULT MF_E_SAMPLEALLOCATOR_EMPTY = ResultCode(0xC00D4A3E);
inline constexpr HRESULT MF_E_TRANSFORM_TYPE_NOT_SET = ResultCode(0xC00D6D60);
inline constexpr HRESULT MF_E_TRANSFORM_STREAM_CHANGE = ResultCode(0xC00D6D61);
inline constexpr HRESULT MF_E_TRANSFORM_NEED_MORE_INPUT = ResultCode(0xC00D6D72);

// Values by key. A missing one is MF_E_ATTRIBUTENOTFOUND, one of another kind
// MF_E_INVALIDTYPE.
struct IMFAttributes : IUnknown {
  static constexpr IID kIid = GUID::Parse("2CD2D921-C447-44A7-A13C-4ADABFC247E3");

  virtual HRESULT GetUINT32(const GUID& key, uint32_t* out) = 0;
  virtual HRESULT GetUINT64(const GUID& key, uint64_t* out) = 0;
  virtual HRESULT GetGUID(const GUID& key, GUID* out) = 0;
  // `length` gets the blob's own.
  virtual HRESULT GetBlob(const GUID& key, void* buffer, uint32_t size, uint32_t* length) = 0;
  virtual HRESULT GetUnknown(const GUID& key, REFIID iid, void** out) = 0;

  virtual HRESULT SetUINT32(const GUID& key, uint32_t value) = 0;
  virtual HRESULT SetUINT64(const GUID& key, uint64_t value) = 0;
  virtual HRESULT SetGUID(const GUID& key, const GUID& value) = 0;
  virtual HRESULT SetBlob(const GUID& key, const void* data, uint32_t size) = 0;
  virtual HRESULT SetUnknown(const GUID& key, IUnknown* object) = 0;

  virtual HRESULT DeleteAllItems() = 0;
  // In place of those that `target` has.
  virtual HRESULT CopyAllItems(IMFAttributes* target) = 0;

 protected:
  ~IMFAttributes() = default;
};

// Sizes and ratios are two numbers in one value, the first in its upper half.
inline HRESULT MFGetAttributePair(IMFAttributes* store, const GUID& key, uint32_t* first,
                                  uint32_t* second) {
  uint64_t both = 0;
  const HRESULT result = store->GetUINT64(key, &both);
  *first = static_cast<uint32_t>(both >> 32);
  *second = static_cast<uint32_t>(both);
  return result;
}
inline HRESULT MFSetAttributePair(IMFAttributes* store, const GUID& key, uint32_t first,
                                  uint32_t second) {
  return store->SetUINT64(key, uint64_t{first} << 32 | second);
}

// ---- Media types

// The first 32 bits of a subtype are its D3DFORMAT.
inline constexpr GUID MF_MT_SUBTYPE = GUID::Parse("F7E34C9A-42E8-4714-B74B-CB29D72C35E5");
inline constexpr GUID MF_MT_COMPRESSED = GUID::Parse("3AFD0CEE-18F2-4BA5-A110-8BEA502E1F92");
inline constexpr GUID MF_MT_FRAME_SIZE = GUID::Parse("1652C33D-D6B2-4012-B834-72030849A37D");
inline constexpr GUID MF_MT_FRAME_RATE = GUID::Parse("C459A2E8-3D2C-4E44-B132-FEE5156C7BB0");

inline constexpr GUID MF_MT_INTERLACE_MODE = GUID::Parse("E2724BB8-E676-4806-B4B2-A8D6EFB44CCD");
inline constexpr uint32_t MFVideoInterlace_Progressive = 2;
inline constexpr GUID MF_MT_YUV_MATRIX = GUID::Parse("3E23D450-2C75-4D25-A00E-B91670D12327");
inline constexpr uint32_t MFVideoTransferMatrix_BT709 = 1;
inline constexpr GUID MF_MT_TRANSFER_FUNCTION = GUID::Parse("5FB0FCE9-BE5C-4935-A811-EC838F8EED93");
inline constexpr uint32_t MFVideoTransFunc_709 = 5;
inline constexpr GUID MF_MT_VIDEO_PRIMARIES = GUID::Parse("DBFBE4D7-0740-4EE0-8192-850AB0E21935");
inline constexpr uint32_t MFVideoPrimaries_BT709 = 2;
inline constexpr GUID MF_MT_VIDEO_NOMINAL_RANGE =
    GUID::Parse("C21B8EE5-B956-4071-8DAF-325EDF5CAB11");
inline constexpr uint32_t MFNominalRange_16_235 = 2;
inline constexpr GUID MF_MT_VIDEO_LIGHTING = GUID::Parse("53A0529C-890B-4216-8BF9-599367AD6D20");
inline constexpr uint32_t MFVideoLighting_dim = 3;

// Blobs of an MFVideoArea.
inline constexpr GUID MF_MT_PAN_SCAN_APERTURE = GUID::Parse("79614DDE-9187-48FB-B8C7-4D52689DE649");
inline constexpr GUID MF_MT_GEOMETRIC_APERTURE =
    GUID::Parse("66758743-7E5F-400D-980A-AA8596C85696");
inline constexpr GUID MF_MT_MINIMUM_DISPLAY_APERTURE =
    GUID::Parse("D7388766-18FE-48C6-A177-EE894867C8C4");

struct MFOffset {
  uint16_t fract;  // in 65536ths
  int16_t value;
};
struct MFVideoArea {
  MFOffset OffsetX;
  MFOffset OffsetY;
  SIZE Area;
};
static_assert(sizeof(MFVideoArea) == 16);

struct IMFMediaType : IMFAttributes {
  static constexpr IID kIid = GUID::Parse("44AE0FA8-EA31-4109-8D2E-4CAE4997C555");

  // As MF_MT_COMPRESSED says.
  virtual HRESULT IsCompressedFormat(BOOL* out) = 0;

 protected:
  ~IMFMediaType() = default;
};

struct IMFVideoMediaType : IMFMediaType {
  static constexpr IID kIid = GUID::Parse("B99F381F-A8F9-47A2-A5AF-CA3A225A3890");

 protected:
  ~IMFVideoMediaType() = default;
};

HRESULT MFCreateMediaType(IMFMediaType** out);
HRESULT MFCreateAttributes(IMFAttributes** out);

// ---- Services

struct IMFGetService : IUnknown {
  static constexpr IID kIid = GUID::Parse("FA993888-4383-415A-A930-DD472A8CF6F7");

  // MF_E_UNSUPPORTED_SERVICE for one that it doesn't know.
  virtual HRESULT GetService(const GUID& service, REFIID iid, void** out) = 0;

 protected:
  ~IMFGetService() = default;
};

// Asks any object for a service. E_POINTER for null.
HRESULT MFGetService(IUnknown* object, const GUID& service, REFIID iid, void** out);
template <class Interface>
HRESULT MFGetService(IUnknown* object, const GUID& service, scoped_refptr<Interface>* out) {
  return MFGetService(object, service, Interface::kIid, out->ReceiveVoid());
}

// ---- Samples

// A buffer's service that gives its IDirect3DSurface9.
inline constexpr GUID MR_BUFFER_SERVICE = GUID::Parse("A562248C-9AC6-4FFC-9FBA-3AF8F8AD1A4D");

struct IMFMediaBuffer : IUnknown {
  static constexpr IID kIid = GUID::Parse("045FA593-8799-42B8-BC8D-8968C6453507");

 protected:
  ~IMFMediaBuffer() = default;
};

struct IMFSample : IMFAttributes {
  static constexpr IID kIid = GUID::Parse("C40A00F2-B93A-4D80-AE8C-5A1C634F58E4");

  // Stream time, 100 ns. MF_E_NO_SAMPLE_TIMESTAMP without one.
  virtual HRESULT GetSampleTime(LONGLONG* out) = 0;
  virtual HRESULT SetSampleTime(LONGLONG time) = 0;
  virtual HRESULT GetBufferByIndex(DWORD index, IMFMediaBuffer** out) = 0;

 protected:
  ~IMFSample() = default;
};

struct IMFDesiredSample : IUnknown {
  static constexpr IID kIid = GUID::Parse("56C294D0-753E-4260-8D61-A3D8820B1D54");

  // Drops the sample's time and all its attributes.
  virtual void Clear() = 0;

 protected:
  ~IMFDesiredSample() = default;
};

// A sample of one buffer, which also answers IMFDesiredSample.
HRESULT MFCreateVideoSampleFromSurface(IDirect3DSurface9* surface, IMFSample** out);
// The surface of a sample's first buffer.
HRESULT GetSampleSurface(IMFSample* sample, scoped_refptr<IDirect3DSurface9>* out);
