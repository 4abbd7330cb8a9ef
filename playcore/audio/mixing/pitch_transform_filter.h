// The filter that plays a song in another key at the same speed.
#pragma once

#include "platform/graph/transform_filter.h"
#include "playcore/audio/mixing/pcm_sender.h"
#include "playcore/audio/mixing/pitch_shifter.h"

namespace playcore {

struct IPitchConfig : IUnknown {
  static constexpr IID kIid = GUID::Parse("4EB25E45-0E48-41F4-A3FD-E9522484EB7E");

  // In hundredths of an octave, held within -100 to 100. Any thread, at any time.
  virtual void SetPitch(int pitch) = 0;

 protected:
  ~IPitchConfig() = default;
};

// Takes integer PCM and floats, and gives out the same format and as many frames.
class PitchTransformFilter
    : public zenmo::ImplementsOn<base_classes_port::TransformFilter, IPitchConfig> {
 public:
  static constexpr CLSID kClsid = GUID::Parse("5823B9F6-6B0F-4F77-A703-CF7CD1BB34EF");

  PitchTransformFilter() : ImplementsOn("sound_touch_filter", nullptr, kClsid) {}

  void SetPitch(int pitch) override { shifter_.SetPitch(pitch); }

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;

  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;
  HRESULT Receive(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT BeginFlush() override;

 private:
  PitchShifter shifter_;

  // The streaming thread's own.
  PcmSender sender_{PcmSender::Marks::kFirst};
  GrowingBuffer<uint8_t> block_;
};

}  // namespace playcore
