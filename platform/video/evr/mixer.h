// The EVR's mixer: it holds one picture until the presenter pulls it.
#pragma once

#include <condition_variable>
#include <mutex>

#include "common/unknown.h"
#include "platform/video/evr/evr_interfaces.h"
#include "platform/video/pixels/picture_type.h"

namespace video {

// Its output is progressive X8R8G8B8 in square pixels, and always names a frame rate. Its
// one processor mode does nothing. Any thread may call it; it calls nobody.
class Mixer : public zenmo::Implements<IMFTransform, IMFVideoDeviceID, IMFVideoProcessor,
                                       IMFVideoMixerBitmap> {
 public:
  // The output type has to be set anew.
  void SetInputType(const PictureType& type);

  // The picture's memory lasts until WaitUntilTaken has returned. False while the mixer is
  // closed.
  bool Put(const Picture& picture, std::optional<REFERENCE_TIME> time);
  // False when the picture was dropped.
  bool WaitUntilTaken();
  // Drops the picture, and takes none until Open.
  void Close();
  void Open();

  // IMFTransform
  HRESULT GetAttributes(IMFAttributes** out) override { return MFCreateAttributes(out); }
  HRESULT GetOutputAvailableType(DWORD stream, DWORD index, IMFMediaType** out) override;
  HRESULT SetOutputType(DWORD stream, IMFMediaType* type, DWORD flags) override;
  HRESULT ProcessOutput(IMFSample* sample) override;

  // IMFVideoDeviceID
  HRESULT GetDeviceID(IID* out) override;

  // IMFVideoProcessor
  HRESULT GetAvailableVideoProcessorModes(UINT* count, GUID** modes) override;
  HRESULT GetVideoProcessorCaps(const GUID* mode, DXVA2_VideoProcessorCaps* out) override;
  HRESULT SetVideoProcessorMode(const GUID* mode) override;

  // IMFVideoMixerBitmap
  HRESULT SetAlphaBitmap(const MFVideoAlphaBitmap* bitmap) override;
  HRESULT GetAlphaBitmapParameters(MFVideoAlphaBitmapParams* out) override;
  HRESULT UpdateAlphaBitmapParameters(const MFVideoAlphaBitmapParams* parameters) override;

 private:
  struct Overlay {
    uint32_t colour;
    MFVideoAlphaBitmapParams parameters;
  };

  std::mutex mutex_;
  std::condition_variable emptied_;
  std::optional<PictureType> input_type_;
  bool has_output_type_ = false;
  bool open_ = false;
  std::optional<Picture> picture_;
  std::optional<REFERENCE_TIME> time_;  // of that picture
  std::optional<Overlay> overlay_;
};

}  // namespace video
