// One filter between a source that sends what the test says, and a sink that keeps what comes.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <utility>
#include <vector>

#include "platform/graph/base_output_pin.h"
#include "platform/graph/rendered_input_pin.h"

namespace playcore {

// Puts a filter into a small graph of Source, filter and Sink, and records what it delivers. A
// test passes its filter to FilterTest, calls Connect with a type, often built by WaveType, then
// Run, and then Send for each piece of input. The filter's output arrives in the sink's Receive,
// which copies it into pieces() for the test to compare. The filter needs its input as pin 0 and
// its output as pin 1.
inline MediaType WaveType(int tag, int channels, int rate, int bits) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = SubtypeOfTag(tag);
  type.format_type = FORMAT_WaveFormatEx;
  auto* format = type.AllocateFormat<WAVEFORMATEX>();
  format->wFormatTag = static_cast<WORD>(tag);
  format->nChannels = static_cast<WORD>(channels);
  format->nSamplesPerSec = rate;
  format->wBitsPerSample = static_cast<WORD>(bits);
  // Two channels of 16 bits make 4 bytes, and at 44,100 Hz 176,400 bytes a second.
  format->nBlockAlign = static_cast<WORD>(channels * bits / 8);
  format->nAvgBytesPerSec = rate * format->nBlockAlign;
  return type;
}

class FilterTest : public testing::Test {
 protected:
  using BaseFilter = base_classes_port::BaseFilter;
  using BaseOutputPin = base_classes_port::BaseOutputPin;
  using RenderedInputPin = base_classes_port::RenderedInputPin;

  // Stands for a decoder.
  class Source : public BaseFilter {
   public:
    explicit Source(MediaType type)
        : BaseFilter("", nullptr, &lock_, GUID_NULL, nullptr), pin_(this, &lock_, type) {}
    int GetPinCount() override { return 1; }
    base_classes_port::BasePin* GetPin(int) override { return &pin_; }

    struct Pin : BaseOutputPin {
      Pin(Source* filter, base::Lock* lock, MediaType type)
          : BaseOutputPin("", filter, lock, nullptr, L""), type(std::move(type)) {}
      // Takes nothing but the test's own type, so a filter that refuses it makes Connect fail
      // instead of settling on another.
      HRESULT CheckMediaType(const MediaType* offered) override {
        return *offered == type ? S_OK : E_FAIL;
      }
      HRESULT GetMediaType(int position, MediaType* out) override {
        if (position > 0) return VFW_S_NO_MORE_ITEMS;
        *out = type;
        return S_OK;
      }
      // Two buffers of 1 MiB, which is also the most that one Send may carry.
      HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override {
        *requested = {.count = 2, .size = 1 << 20, .align = 1, .prefix = 0};
        AllocatorProperties actual;
        return allocator->SetProperties(requested, &actual);
      }
      const MediaType type;
    };

    Pin* pin() { return &pin_; }

   private:
    base::Lock lock_;
    Pin pin_;
  };

  // What the sink keeps of one media sample.
  struct Piece {
    REFERENCE_TIME start, end;
    bool discontinuity;
    std::vector<BYTE> data;
  };

  class Sink : public BaseFilter {
   public:
    Sink() : BaseFilter("", nullptr, &lock_, GUID_NULL, nullptr), pin_(this, &lock_) {}
    int GetPinCount() override { return 1; }
    base_classes_port::BasePin* GetPin(int) override { return &pin_; }

    struct Pin : RenderedInputPin {
      Pin(Sink* filter, base::Lock* lock) : RenderedInputPin(filter, lock, nullptr) {}
      // Accepts what the filter proposes; sink_format() then tells which format that was.
      HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
      HRESULT Receive(IMediaSample* sample) override {
        // The base class decides first whether the sample may be taken. What it doesn't answer
        // with S_OK is passed back and not recorded.
        const HRESULT result = RenderedInputPin::Receive(sample);
        if (result != S_OK) return result;
        Piece piece;
        BYTE* data;
        sample->GetPointer(&data);
        sample->GetTime(&piece.start, &piece.end);
        piece.discontinuity = sample->IsDiscontinuity() == S_OK;
        // Copied, because the buffer goes back to its allocator for later samples.
        piece.data.assign(data, data + sample->GetActualDataLength());
        pieces.push_back(piece);
        return S_OK;
      }
      std::vector<Piece> pieces;
    };

    Pin* pin() { return &pin_; }

   private:
    base::Lock lock_;
    Pin pin_;
  };

  explicit FilterTest(scoped_refptr<BaseFilter> filter) : filter_(std::move(filter)) {}
  ~FilterTest() override {
    for (BaseFilter* filter : Filters()) {
      // source_ is null in a test that never called Connect.
      if (!filter) continue;
      filter->Stop();
      // Connected pins hold references to each other, which would keep the filters alive.
      for (int i = 0; i < filter->GetPinCount(); ++i) filter->GetPin(i)->Disconnect();
    }
  }

  HRESULT Connect(const MediaType& type) {
    source_ = zenmo::Make<Source>(type);
    const HRESULT result = source_->pin()->Connect(filter_->GetPin(0), nullptr);
    // The filter's output is connected second, when its input type is settled.
    return FAILED(result) ? result : filter_->GetPin(1)->Connect(sink_->pin(), nullptr);
  }
  void Run() {
    // Needs a Connect before it, as source_ isn't checked here. The order of Filters() makes the
    // sink ready before the source.
    for (BaseFilter* filter : Filters()) {
      filter->Pause();
      filter->Run(0);
    }
  }
  // Delivers all samples as one media sample and returns the filter's answer. The size isn't
  // checked against the buffer.
  template <class T>
  HRESULT Send(const std::vector<T>& samples, REFERENCE_TIME start, bool discontinuity = false) {
    scoped_refptr<IMediaSample> sample;
    source_->pin()->GetDeliveryBuffer(sample.Receive());
    BYTE* data;
    sample->GetPointer(&data);
    std::memcpy(data, samples.data(), samples.size() * sizeof(T));
    sample->SetActualDataLength(samples.size() * sizeof(T));
    // A token length of one unit, not the duration of the samples.
    const REFERENCE_TIME end = start + 1;
    sample->SetTime(&start, &end);
    sample->SetDiscontinuity(discontinuity);
    return source_->pin()->Deliver(sample.get());
  }
  std::vector<Piece>& pieces() { return sink_->pin()->pieces; }
  const WAVEFORMATEX& sink_format() { return *sink_->pin()->current_type().Format<WAVEFORMATEX>(); }

  const scoped_refptr<BaseFilter> filter_;
  scoped_refptr<Source> source_;
  const scoped_refptr<Sink> sink_ = zenmo::Make<Sink>();

 private:
  // From the sink up to the source, for starting as well as for stopping.
  std::vector<BaseFilter*> Filters() { return {sink_.get(), filter_.get(), source_.get()}; }
};

}  // namespace playcore
