// The player's only video decoder: H.264 in, NV12, YV12 or YUY2 out.
#pragma once

#include "platform/graph/transform_filter.h"
#include "platform/video/pixels/picture_scaler.h"
#include "playcore/formats/h264/h264_decoder.h"

namespace playcore {

// The output has the size that the input's type names, 1 to 8192 on each side; pictures of
// another size are scaled to it. Of those before the segment only the last one is delivered,
// unless the next is due when it begins. VideoMediaTypeRecord may rule an output format out.
class H264DecoderFilter : public base_classes_port::TransformFilter {
 public:
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);

  explicit H264DecoderFilter(IUnknown* outer);

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT SetMediaType(PinDirection direction, const MediaType* type) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT CompleteConnect(PinDirection direction, IPin* partner) override;
  HRESULT BreakConnect(PinDirection direction) override;

  HRESULT Receive(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;

 protected:
  std::unique_ptr<base_classes_port::TransformInputPin> MakeInputPin() override;
  std::unique_ptr<base_classes_port::TransformOutputPin> MakeOutputPin() override;

 private:
  // All that the decoder has ready.
  HRESULT DeliverPictures();
  HRESULT DeliverPicture(const AVFrame& picture);
  ffmpeg::Frame TakePicture();

  std::vector<MediaType> output_types_;
  REFERENCE_TIME frame_duration_ = 1;
  std::optional<video::PictureLayout> output_layout_;  // while the output is connected
  video::PictureScaler converter_;
  ffmpeg::Frame earlier_;  // the last one from before the segment, until the next tells its end

  base::Lock decoder_lock_;  // never held while a picture is delivered
  std::unique_ptr<H264Decoder> decoder_;
};

}  // namespace playcore
