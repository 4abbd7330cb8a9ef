// The base of filters that turn each sample of one stream into samples of
// another.
#pragma once

#include <memory>

#include "platform/graph/base_input_pin.h"
#include "platform/graph/base_output_pin.h"

namespace base_classes_port {

class TransformInputPin;
class TransformOutputPin;

// A derived filter supplies CheckInputType, CheckTransform, DecideBufferSize and
// GetMediaType, and either Transform or, when one sample doesn't become one
// other, Receive.
//
// Two locks, the second taken inside the first: the filter's lock guards state
// and connections, the streaming lock is held while a sample or the end of the
// stream passes. Streaming threads take the second one only.
class TransformFilter : public BaseFilter {
 public:
  TransformFilter(const char* name, IUnknown* outer, REFCLSID clsid);
  ~TransformFilter() override;

  // `out` has the input's times and flags. S_OK delivers it; S_FALSE drops it,
  // which the graph hears of once in a run (EC_QUALITY_CHANGE).
  virtual HRESULT Transform(IMediaSample* in, IMediaSample* out) { return E_UNEXPECTED; }
  virtual HRESULT CheckInputType(const MediaType* type) = 0;
  virtual HRESULT CheckTransform(const MediaType* in, const MediaType* out) = 0;
  virtual HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) = 0;
  // The types that the output offers. It isn't asked while the input is
  // unconnected.
  virtual HRESULT GetMediaType(int position, MediaType* out) = 0;

  // Around the time in which samples come, under the filter's lock.
  virtual HRESULT StartStreaming() { return S_OK; }
  virtual HRESULT StopStreaming() { return S_OK; }
  // S_FALSE passes the message on upstream.
  virtual HRESULT AlterQuality(Quality quality) { return S_FALSE; }

  // One of the two pins gets its type, or a partner, or loses it.
  virtual HRESULT SetMediaType(PinDirection direction, const MediaType* type) { return S_OK; }
  virtual HRESULT CheckConnect(PinDirection direction, IPin* partner) { return S_OK; }
  virtual HRESULT CompleteConnect(PinDirection direction, IPin* partner) { return S_OK; }
  virtual HRESULT BreakConnect(PinDirection direction) { return S_OK; }

  // From the input pin, whose own handling is done. The base passes the last
  // four on.
  virtual HRESULT Receive(IMediaSample* sample);
  virtual HRESULT EndOfStream();
  virtual HRESULT BeginFlush();
  virtual HRESULT EndFlush();
  virtual HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate);

  // Pin 0 is the input, pin 1 the output.
  int GetPinCount() override { return 2; }
  BasePin* GetPin(int index) override;
  HRESULT Stop() override;
  HRESULT Pause() override;

 protected:
  // Made on first use, with the names "Transform input pin" and "Transform
  // output pin". A filter with pins of its own overrides these two.
  virtual std::unique_ptr<TransformInputPin> MakeInputPin();
  virtual std::unique_ptr<TransformOutputPin> MakeOutputPin();

  TransformInputPin* input();
  TransformOutputPin* output();

  // For DecideBufferSize: at least so many buffers of at least this size, and more
  // where the partner asks for more.
  static HRESULT RequestBuffers(IMemAllocator* allocator, AllocatorProperties* requested,
                                LONG count, LONG size);

  // A delivery buffer with the times and flags of `sample`.
  HRESULT InitializeOutputSample(IMediaSample* sample, IMediaSample** out);
  // Delivers or drops a sample as Transform has answered.
  HRESULT FinishSample(HRESULT transformed, IMediaSample* out);

  base::Lock* streaming_lock() { return &streaming_lock_; }

  // The last sample was dropped; the graph has heard of it. Pause clears both.
  std::atomic<bool> sample_skipped_{false};
  std::atomic<bool> quality_changed_{false};

 private:
  friend class TransformInputPin;
  friend class TransformOutputPin;

  bool IsConnected();

  base::Lock lock_;
  base::Lock streaming_lock_;
  std::unique_ptr<TransformInputPin> input_;
  std::unique_ptr<TransformOutputPin> output_;
};

class TransformInputPin : public BaseInputPin {
 public:
  TransformInputPin(const char* name, TransformFilter* filter, HRESULT* result,
                    const wchar_t* pin_name);

  HRESULT QueryId(std::wstring* out) override;  // "In"
  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT SetMediaType(const MediaType* type) override;
  HRESULT CheckConnect(IPin* partner) override;
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT BreakConnect() override;

  HRESULT Receive(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT BeginFlush() override;
  HRESULT EndFlush() override;
  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;

 protected:
  TransformFilter* const transform_;
};

class TransformOutputPin : public BaseOutputPin {
 public:
  TransformOutputPin(const char* name, TransformFilter* filter, HRESULT* result,
                     const wchar_t* pin_name);

  HRESULT QueryId(std::wstring* out) override;  // "Out"
  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT SetMediaType(const MediaType* type) override;
  // Fails while the input is unconnected.
  HRESULT CheckConnect(IPin* partner) override;
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT BreakConnect() override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT Notify(IBaseFilter* self, Quality quality) override;

 protected:
  TransformFilter* const transform_;
};

}  // namespace base_classes_port
