/*
 * Carries each sample from an input pin through a derived filter's Transform into a buffer that
 * the output pin's GetDeliveryBuffer supplies. The input pin first lets its base class check a
 * sample, then hands it to the filter under the streaming lock; flushes and new segments take the
 * same way without that lock. The pins turn connection and type questions back to the filter. The
 * input has to be connected before the output, because an output type is checked against the
 * input's current type.
 */
#include "platform/graph/transform_filter.h"

#include <algorithm>

namespace base_classes_port {

// BaseFilter is constructed before lock_, so its constructor may keep this pointer but must not
// take the lock.
TransformFilter::TransformFilter(const char* name, IUnknown* outer, REFCLSID clsid)
    : BaseFilter(name, outer, &lock_, clsid, nullptr) {}

TransformFilter::~TransformFilter() = default;

// Any other index, negative ones included, gives null.
BasePin* TransformFilter::GetPin(int index) {
  if (index == 0) return input();
  return index == 1 ? output() : nullptr;
}

std::unique_ptr<TransformInputPin> TransformFilter::MakeInputPin() {
  return std::make_unique<TransformInputPin>("Transform input pin", this, nullptr, L"");
}

std::unique_ptr<TransformOutputPin> TransformFilter::MakeOutputPin() {
  return std::make_unique<TransformOutputPin>("Transform output pin", this, nullptr, L"");
}

// The filter owns the pin and callers get a plain pointer. Making it here rather than in the
// constructor lets a derived MakeInputPin be reached, since a virtual call from a base constructor
// wouldn't get there.
TransformInputPin* TransformFilter::input() {
  if (!input_) input_ = MakeInputPin();
  return input_.get();
}

TransformOutputPin* TransformFilter::output() {
  if (!output_) output_ = MakeOutputPin();
  return output_.get();
}

bool TransformFilter::IsConnected() { return input()->IsConnected() && output()->IsConnected(); }

// StartStreaming runs before the base class pauses, so its failure leaves the filter stopped. With
// a pin unconnected, the filter still pauses, but without StartStreaming.
HRESULT TransformFilter::Pause() {
  base::AutoLock hold(lock_);
  sample_skipped_ = quality_changed_ = false;
  // Has to be worked out before BaseFilter::Pause changes the state. Pausing a running filter
  // gives false, so StartStreaming isn't called a second time.
  const bool starts = IsStopped() && IsConnected();
  HRESULT result = starts ? StartStreaming() : S_OK;
  if (FAILED(result)) return result;
  result = BaseFilter::Pause();
  // Undoes only a start made by this call.
  if (FAILED(result) && starts) StopStreaming();
  return result;
}

HRESULT TransformFilter::Stop() {
  base::AutoLock hold(lock_);
  if (IsStopped()) return S_OK;
  // The pins first: they free a sample that waits for a buffer and holds the
  // streaming lock.
  HRESULT result = BaseFilter::Stop();
  // Waits until a Receive or EndOfStream in progress has left, so that StopStreaming doesn't run
  // in the middle of a Transform.
  base::AutoLock streaming(streaming_lock_);
  if (IsConnected()) {
    const HRESULT stopped = StopStreaming();
    // The first failure wins: a result of StopStreaming doesn't hide one from the base class.
    if (SUCCEEDED(result)) result = stopped;
  }
  return result;
}

// Raises the partner's wishes and never lowers them. If it asks for 4 buffers of 1000 bytes and
// the filter needs 1 of 4096, the allocator is asked for 4 of 4096. Every success code comes back
// as S_OK.
HRESULT TransformFilter::RequestBuffers(IMemAllocator* allocator, AllocatorProperties* requested,
                                        LONG count, LONG size) {
  requested->count = std::max(requested->count, count);
  requested->size = std::max(requested->size, size);
  requested->align = std::max<LONG>(requested->align, 1);
  requested->prefix = std::max<LONG>(requested->prefix, 0);
  AllocatorProperties actual;
  const HRESULT result = allocator->SetProperties(requested, &actual);
  return FAILED(result) ? result : S_OK;
}

HRESULT TransformFilter::InitializeOutputSample(IMediaSample* sample, IMediaSample** out) {
  const HRESULT result = output()->GetDeliveryBuffer(out);
  if (FAILED(result)) return result;
  IMediaSample* target = *out;
  REFERENCE_TIME start, end;
  // GetTime can also succeed with VFW_S_NO_STOP_TIME. Then only the start is valid, and a null end
  // is passed on. If it fails, no time is set at all.
  const HRESULT timed = sample->GetTime(&start, &end);
  if (SUCCEEDED(timed)) target->SetTime(&start, timed == S_OK ? &end : nullptr);
  if (SUCCEEDED(sample->GetMediaTime(&start, &end))) target->SetMediaTime(&start, &end);
  target->SetSyncPoint(sample->IsSyncPoint() == S_OK);
  target->SetPreroll(sample->IsPreroll() == S_OK);
  // A dropped sample leaves a gap in the output, so the next one is marked as a discontinuity even
  // if the input was continuous.
  target->SetDiscontinuity(sample->IsDiscontinuity() == S_OK || sample_skipped_);
  return S_OK;
}

// Runs under the streaming lock that the input pin has taken. Samples of a stream other than the
// media one skip Transform and go on as they are.
HRESULT TransformFilter::Receive(IMediaSample* sample) {
  if (sample->GetStreamId() != AM_STREAM_MEDIA) return output()->Deliver(sample);
  scoped_refptr<IMediaSample> out;
  const HRESULT result = InitializeOutputSample(sample, out.Receive());
  if (FAILED(result)) return result;
  return FinishSample(Transform(sample, out.get()), out.get());
}

// A failure goes back upstream and leaves sample_skipped_ as it was. S_FALSE turns into S_OK,
// because from Receive it would tell the sender to stop sending.
HRESULT TransformFilter::FinishSample(HRESULT transformed, IMediaSample* out) {
  if (FAILED(transformed)) return transformed;
  sample_skipped_ = transformed == S_FALSE;
  if (transformed != S_FALSE) return output()->Deliver(out);
  // The exchange yields the old value, so the first drop after a Pause sends the event and later
  // ones stay silent.
  if (!quality_changed_.exchange(true)) NotifyEvent(EC_QUALITY_CHANGE, 0, 0);
  return S_OK;
}

HRESULT TransformFilter::EndOfStream() { return output()->DeliverEndOfStream(); }
HRESULT TransformFilter::BeginFlush() { return output()->DeliverBeginFlush(); }
HRESULT TransformFilter::EndFlush() { return output()->DeliverEndFlush(); }
HRESULT TransformFilter::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  return output()->DeliverNewSegment(start, stop, rate);
}

TransformInputPin::TransformInputPin(const char* name, TransformFilter* filter, HRESULT* result,
                                     const wchar_t* pin_name)
    : BaseInputPin(name, filter, filter->filter_lock(), result, pin_name), transform_(filter) {}

HRESULT TransformInputPin::QueryId(std::wstring* out) {
  if (!out) return E_POINTER;
  *out = L"In";
  return S_OK;
}

// While the output is connected, a new input type must also convert to the type already agreed
// there. An answer other than S_OK from CheckInputType, S_FALSE too, is returned before that.
HRESULT TransformInputPin::CheckMediaType(const MediaType* type) {
  const HRESULT result = transform_->CheckInputType(type);
  if (result != S_OK || !transform_->output()->IsConnected()) return result;
  return transform_->CheckTransform(type, &transform_->output()->current_type());
}

// The filter hears of a type only after the base class has taken it.
HRESULT TransformInputPin::SetMediaType(const MediaType* type) {
  const HRESULT result = BaseInputPin::SetMediaType(type);
  return FAILED(result) ? result : transform_->SetMediaType(PinDirection::kInput, type);
}

// The filter can refuse a partner before the base class looks at it.
HRESULT TransformInputPin::CheckConnect(IPin* partner) {
  const HRESULT result = transform_->CheckConnect(PinDirection::kInput, partner);
  return FAILED(result) ? result : BaseInputPin::CheckConnect(partner);
}

HRESULT TransformInputPin::CompleteConnect(IPin* partner) {
  const HRESULT result = transform_->CompleteConnect(PinDirection::kInput, partner);
  return FAILED(result) ? result : BaseInputPin::CompleteConnect(partner);
}

// The filter's answer is ignored, so the base class breaks the connection in either case.
HRESULT TransformInputPin::BreakConnect() {
  transform_->BreakConnect(PinDirection::kInput);
  return BaseInputPin::BreakConnect();
}

// The lock is held through Transform and delivery, so samples pass one at a time. Any base result
// but S_OK goes straight back, and the filter doesn't see the sample.
HRESULT TransformInputPin::Receive(IMediaSample* sample) {
  base::AutoLock hold(transform_->streaming_lock_);
  const HRESULT result = BaseInputPin::Receive(sample);
  return result == S_OK ? transform_->Receive(sample) : result;
}

// Takes the same lock as Receive, so the end can't overtake a sample still being worked on.
HRESULT TransformInputPin::EndOfStream() {
  base::AutoLock hold(transform_->streaming_lock_);
  const HRESULT result = CheckStreaming();
  return result == S_OK ? transform_->EndOfStream() : result;
}

// Must not take the streaming lock: a Receive may hold it while blocked downstream, and this flush
// is what frees it.
HRESULT TransformInputPin::BeginFlush() {
  BaseInputPin::BeginFlush();
  return transform_->BeginFlush();
}

// The reverse order of BeginFlush: downstream leaves the flush before this pin does.
HRESULT TransformInputPin::EndFlush() {
  const HRESULT result = transform_->EndFlush();
  BaseInputPin::EndFlush();
  return result;
}

HRESULT TransformInputPin::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  return transform_->NewSegment(start, stop, rate);
}

TransformOutputPin::TransformOutputPin(const char* name, TransformFilter* filter, HRESULT* result,
                                       const wchar_t* pin_name)
    : BaseOutputPin(name, filter, filter->filter_lock(), result, pin_name), transform_(filter) {}

HRESULT TransformOutputPin::QueryId(std::wstring* out) {
  if (!out) return E_POINTER;
  *out = L"Out";
  return S_OK;
}

// Without a connected input there is no type to convert from.
HRESULT TransformOutputPin::CheckMediaType(const MediaType* type) {
  if (!transform_->input()->IsConnected()) return E_UNEXPECTED;
  return transform_->CheckTransform(&transform_->input()->current_type(), type);
}

HRESULT TransformOutputPin::GetMediaType(int position, MediaType* out) {
  if (!transform_->input()->IsConnected()) return E_UNEXPECTED;
  return transform_->GetMediaType(position, out);
}

HRESULT TransformOutputPin::SetMediaType(const MediaType* type) {
  const HRESULT result = BaseOutputPin::SetMediaType(type);
  return FAILED(result) ? result : transform_->SetMediaType(PinDirection::kOutput, type);
}

HRESULT TransformOutputPin::CheckConnect(IPin* partner) {
  if (!transform_->input()->IsConnected()) return E_UNEXPECTED;
  const HRESULT result = transform_->CheckConnect(PinDirection::kOutput, partner);
  return FAILED(result) ? result : BaseOutputPin::CheckConnect(partner);
}

HRESULT TransformOutputPin::CompleteConnect(IPin* partner) {
  const HRESULT result = transform_->CompleteConnect(PinDirection::kOutput, partner);
  return FAILED(result) ? result : BaseOutputPin::CompleteConnect(partner);
}

HRESULT TransformOutputPin::BreakConnect() {
  transform_->BreakConnect(PinDirection::kOutput);
  return BaseOutputPin::BreakConnect();
}

HRESULT TransformOutputPin::DecideBufferSize(IMemAllocator* allocator,
                                             AllocatorProperties* requested) {
  return transform_->DecideBufferSize(allocator, requested);
}

// S_FALSE from AlterQuality means that the filter did nothing about it, so the message goes on to
// the input's partner, if that offers IQualityControl. Any other answer, also a failure, ends it
// here.
HRESULT TransformOutputPin::Notify(IBaseFilter*, Quality quality) {
  const HRESULT result = transform_->AlterQuality(quality);
  if (result != S_FALSE) return result;
  auto above = zenmo::Query<IQualityControl>(transform_->input()->partner());
  return above ? above->Notify(transform_, quality) : VFW_E_NOT_FOUND;
}

}  // namespace base_classes_port
