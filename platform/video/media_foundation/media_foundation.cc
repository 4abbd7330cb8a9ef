/*
 * Creates media types, plain attribute lists, and samples that wrap a Direct3D surface. A sample
 * owns one buffer, the buffer owns the surface, and GetSampleSurface follows that chain back
 * through MR_BUFFER_SERVICE. The create functions hand the caller a reference, which the caller
 * has to release.
 */
#include "platform/video/media_foundation/media_foundation.h"

#include <optional>

#include "platform/video/media_foundation/attribute_store.h"

namespace {

class VideoMediaType : public video::AttributeStore<IMFVideoMediaType> {
 public:
  HRESULT IsCompressedFormat(BOOL* out) override {
    if (!out) return E_POINTER;
    // Stays 0 if the attribute is missing or of another type, so such a type counts as
    // uncompressed.
    uint32_t compressed = 0;
    GetUINT32(MF_MT_COMPRESSED, &compressed);
    *out = compressed != 0;
    return S_OK;
  }
};

// The surface is not exposed directly; it is reached by asking for the buffer service.
class SurfaceBuffer : public zenmo::Implements<IMFMediaBuffer, IMFGetService> {
 public:
  explicit SurfaceBuffer(IDirect3DSurface9* surface) : surface_(surface) {}

  HRESULT GetService(const GUID& service, REFIID iid, void** out) override {
    return service == MR_BUFFER_SERVICE ? surface_->QueryInterface(iid, out)
                                        : MF_E_UNSUPPORTED_SERVICE;
  }

 private:
  const scoped_refptr<IDirect3DSurface9> surface_;
};

// The surface is fixed for the sample's life. The time is kept apart from the attributes, so
// CopyAllItems does not carry it over.
class VideoSample : public zenmo::ImplementsOn<video::AttributeStore<IMFSample>, IMFDesiredSample> {
 public:
  explicit VideoSample(IDirect3DSurface9* surface) : buffer_(zenmo::Make<SurfaceBuffer>(surface)) {}

  HRESULT GetSampleTime(LONGLONG* out) override {
    if (!out) return E_POINTER;
    if (!time_) return MF_E_NO_SAMPLE_TIMESTAMP;
    *out = *time_;
    return S_OK;
  }
  HRESULT SetSampleTime(LONGLONG time) override {
    time_ = time;
    return S_OK;
  }
  HRESULT GetBufferByIndex(DWORD index, IMFMediaBuffer** out) override {
    if (!out) return E_POINTER;
    // There is a single buffer. The caller gets a reference of its own, detached from a temporary
    // copy, while buffer_ keeps its own.
    if (index != 0) return E_INVALIDARG;
    *out = scoped_refptr(buffer_).Detach();
    return S_OK;
  }
  // The time and the attributes go but the surface stays, so the sample can be used again. Without
  // a time, the mixer's ProcessOutput draws the next picture into it.
  void Clear() override {
    time_.reset();
    DeleteAllItems();
  }

 private:
  const scoped_refptr<IMFMediaBuffer> buffer_;
  std::optional<LONGLONG> time_;
};

}  // namespace

HRESULT MFCreateMediaType(IMFMediaType** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<VideoMediaType>().Detach();
  return S_OK;
}

HRESULT MFCreateAttributes(IMFAttributes** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<video::AttributeStore<IMFAttributes>>().Detach();
  return S_OK;
}

HRESULT MFGetService(IUnknown* object, const GUID& service, REFIID iid, void** out) {
  if (!object) return E_POINTER;
  const auto services = zenmo::Query<IMFGetService>(object);
  // An object without IMFGetService gives E_NOINTERFACE; otherwise the object's own answer is
  // passed on.
  return services ? services->GetService(service, iid, out) : E_NOINTERFACE;
}

HRESULT MFCreateVideoSampleFromSurface(IDirect3DSurface9* surface, IMFSample** out) {
  if (!surface || !out) return E_POINTER;
  *out = zenmo::Make<VideoSample>(surface).Detach();
  return S_OK;
}

HRESULT GetSampleSurface(IMFSample* sample, scoped_refptr<IDirect3DSurface9>* out) {
  if (!sample) return E_POINTER;
  scoped_refptr<IMFMediaBuffer> buffer;
  const HRESULT result = sample->GetBufferByIndex(0, buffer.Receive());
  // The buffer reference ends with this function; the surface was obtained through QueryInterface
  // and has its own.
  return FAILED(result) ? result : MFGetService(buffer.get(), MR_BUFFER_SERVICE, out);
}
