// The filter that puts a recorded voice back onto its song.
#pragma once

#include "platform/graph/transform_filter.h"
#include "playcore/audio/mixing/mix_voice_reader.h"
#include "playcore/audio/mixing/pcm_sender.h"
#include "playcore/common/samples/pcm_converter.h"

namespace playcore {

// Remembers the buffers of the filter before, which those of the output follow.
class AudioMixInputPin : public base_classes_port::TransformInputPin {
 public:
  explicit AudioMixInputPin(base_classes_port::TransformFilter* filter)
      : TransformInputPin("audio mixer input pin", filter, nullptr, L"") {}

  HRESULT NotifyAllocator(IMemAllocator* allocator, BOOL read_only) override;
  const AllocatorProperties& upstream_buffers() const { return upstream_buffers_; }

 private:
  AllocatorProperties upstream_buffers_{};
};

// Takes integer PCM, and gives out the mix in the format of the voice. With a voice
// that can't be read it takes nothing.
class AudioMixFilter : public base_classes_port::TransformFilter {
 public:
  static constexpr CLSID kClsid = GUID::Parse("EEEA07F5-D293-44FC-8B0A-EE093902C982");

  explicit AudioMixFilter(scoped_refptr<IMixStream> mix_stream)
      : TransformFilter("audio_mixer", nullptr, kClsid), voice_(std::move(mix_stream)) {}

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;

  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;
  // S_FALSE drops a block that can't be brought into the voice's format.
  HRESULT Receive(IMediaSample* sample) override;

 private:
  std::unique_ptr<base_classes_port::TransformInputPin> MakeInputPin() override {
    return std::make_unique<AudioMixInputPin>(this);
  }

  MixVoiceReader voice_;

  // The streaming thread's own.
  REFERENCE_TIME segment_start_ = 0;
  PcmConverter converter_;
  PcmSender sender_{PcmSender::Marks::kAll};
};

}  // namespace playcore
