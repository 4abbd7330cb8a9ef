/*
 * Carries the packets of one stream from the demultiplexing thread to the connected input pin.
 * QueuePacket posts a task to the delivery thread; there the flag of the run is checked, the data
 * is copied into a buffer of the allocator, and the sample goes downstream. The two calls of a
 * flush go downstream on the caller's thread first and then post a task of their own, which queues
 * behind the packets already there. thread_lock_ covers starting, stopping and posting, while the
 * counters and marks that several threads touch are atomic.
 */
#include "playcore/formats/splitter/base_splitter_output_pin.h"

#include <algorithm>
#include <cstring>
#include <thread>

#include "playcore/common/structured_exception.h"
#include "playcore/formats/splitter/base_splitter.h"

namespace playcore {
namespace {

constexpr LONG kBuffers = 4;

}  // namespace

BaseSplitterOutputPin::BaseSplitterOutputPin(std::vector<MediaType> types, const char* name,
                                             BaseSplitter* filter, base::Lock* lock,
                                             int32_t stream_number, HRESULT* result)
    : ImplementsOn(name, filter, lock, result, L""),
      ParallelCooperator(filter->coordinator()),
      delivery_thread_(name),
      splitter_(filter),
      types_(std::move(types)),
      stream_number_(stream_number),
      flush_event_(std::make_shared<base::WaitableEvent>(true, true)) {}

BaseSplitterOutputPin::~BaseSplitterOutputPin() {
  // Frees whoever still waits on a shared copy of the event, whether or not the task that would
  // signal it gets to run.
  flush_event_->Signal();
  delivery_thread_.Stop();
}

HRESULT BaseSplitterOutputPin::Active() {
  // Without a thread QueuePacket drops its packets uncounted, so such a pin never adds to the
  // queued totals.
  if (has_thread_ && IsConnected()) {
    base::AutoLock hold(thread_lock_);
    if (!delivery_thread_.IsRunning() && !delivery_thread_.Start()) return E_FAIL;
  }
  base::AutoLock hold(*filter_lock());
  return BaseOutputPin::Active();
}

HRESULT BaseSplitterOutputPin::Inactive() {
  {
    // The block ends before the filter lock is taken, so the two locks are not nested here.
    base::AutoLock hold(thread_lock_);
    delivery_thread_.Stop();
  }
  base::AutoLock hold(*filter_lock());
  return BaseOutputPin::Inactive();
}

HRESULT BaseSplitterOutputPin::CheckMediaType(const MediaType* type) {
  return type && std::ranges::find(types_, *type) != types_.end() ? S_OK : E_INVALIDARG;
}

HRESULT BaseSplitterOutputPin::GetMediaType(int position, MediaType* out) {
  if (!out) return E_POINTER;
  if (position < 0) return E_INVALIDARG;
  // This is a success code: a caller that lists the types must compare for it, as FAILED() does
  // not catch it.
  if (static_cast<size_t>(position) >= types_.size()) return VFW_S_NO_MORE_ITEMS;
  *out = types_[position];
  return S_OK;
}

HRESULT BaseSplitterOutputPin::DecideBufferSize(IMemAllocator* allocator,
                                                AllocatorProperties* requested) {
  if (!allocator || !requested) return E_POINTER;
  requested->count = kBuffers;
  // A type with a sample size of 0 still asks for one byte. Packets that turn out larger are dealt
  // with in MakeSample.
  requested->size = std::max<LONG>(current_type().sample_size, 1);
  AllocatorProperties actual;
  const HRESULT result = allocator->SetProperties(requested, &actual);
  if (FAILED(result)) return result;
  // An allocator may succeed and yet grant less than was asked.
  return actual.size < requested->size ? E_FAIL : S_OK;
}

void BaseSplitterOutputPin::QueuePacket(scoped_refptr<MediaPacket> packet,
                                        scoped_refptr<base::CancellationFlag> flag) {
  base::AutoLock hold(thread_lock_);
  if (!delivery_thread_.IsRunning()) return;
  const int64_t bytes = packet ? packet->data.length() : 0;
  // Counted before posting, as the task may run at once and would otherwise subtract first.
  ++queued_packets_;
  queued_bytes_ += bytes;
  delivery_thread_.message_loop()->PostTask(
      "BaseSplitterOutputPin::QueuePacket",
      [this, bytes, packet = std::move(packet), flag = std::move(flag)] {
        // The totals fall only after the delivery, so a packet that is held downstream still
        // counts as queued.
        DeliveryTask(packet.get(), flag.get());
        --queued_packets_;
        queued_bytes_ -= bytes;
      });
}

void BaseSplitterOutputPin::DeliveryTask(MediaPacket* packet, base::CancellationFlag* flag) {
  // After a cancel the tasks still in the queue run through here without delivering, which empties
  // it quickly.
  if (flag->is_cancelled()) return;
  try {
    const HRESULT result = packet ? DeliverPacket(packet, flag) : DeliverEndOfStream();
    if (SUCCEEDED(result) || flag->is_cancelled()) return;
    if (result == E_OUTOFMEMORY) return splitter_->OnOutOfMemory();
    // Cancelled before the event is sent, so the remaining tasks of this run already find the flag
    // set.
    flag->Cancel();
    splitter_->NotifyEvent(EC_STREAM_ERROR_STOPPED, result, 0);
  } catch (const StructuredException& fault) {
    ReportException(fault);
    splitter_->NotifyEvent(EC_STREAM_ERROR_STOPPED, E_UNEXPECTED, 0);
  } catch (const std::bad_alloc&) {
    splitter_->OnOutOfMemory();
  }
}

HRESULT BaseSplitterOutputPin::DeliverPacket(MediaPacket* packet, base::CancellationFlag* flag) {
  if (flag->is_cancelled() || packet->data.length() == 0 || !IsConnected()) return S_OK;
  scoped_refptr<IMediaSample> sample;
  const HRESULT result = MakeSample(packet, &sample);
  if (FAILED(result)) return result;
  // Making room may end with the end of a flush: also of that of a seek, which
  // would then wait for this sample, and the sample for the sound to go on.
  if (flag->is_cancelled()) return S_OK;
  // Yielding is only a hint to the scheduler; the packet is delivered in either case.
  if (!Update(packet->stop) && !IsAlone()) std::this_thread::yield();
  if (stream_number_ == splitter_->reference_stream()) {
    splitter_->UpdateDeliveredTime(packet->stop);
  }
  return Deliver(sample.get());
}

HRESULT BaseSplitterOutputPin::DeliverPacketNow(MediaPacket* packet) {
  if (packet->data.length() == 0 || !IsConnected()) return S_OK;
  scoped_refptr<IMediaSample> sample;
  const HRESULT result = MakeSample(packet, &sample);
  return FAILED(result) ? result : Deliver(sample.get());
}

HRESULT BaseSplitterOutputPin::MakeSample(MediaPacket* packet, scoped_refptr<IMediaSample>* out) {
  const int32_t length = packet->data.length();
  HRESULT result = GetDeliveryBuffer(out->Receive());
  // The small buffer is given back first, since an allocator refuses new properties while one of
  // its buffers is out.
  if (SUCCEEDED(result) && (*out)->GetSize() < length) {
    *out = nullptr;
    // Half as much again leaves room for somewhat larger packets to come: 300,000 bytes ask for
    // 450,000. The product is formed in 64 bits and capped, as it can exceed a LONG.
    result =
        ReallocateBuffers(static_cast<LONG>(std::min<int64_t>(length * int64_t{3} / 2, INT32_MAX)));
    if (SUCCEEDED(result)) result = GetDeliveryBuffer(out->Receive());
  }
  if (FAILED(result)) return result;

  IMediaSample* sample = out->get();
  BYTE* bytes = nullptr;
  result = sample->GetPointer(&bytes);
  if (SUCCEEDED(result)) result = sample->SetActualDataLength(length);
  if (FAILED(result)) return result;
  std::memcpy(bytes, packet->data.data(), length);
  const bool has_time = packet->start != MediaPacket::kNoTime;
  sample->SetTime(has_time ? &packet->start : nullptr, has_time ? &packet->stop : nullptr);
  sample->SetMediaTime(nullptr, nullptr);
  // The exchange stands on the left so that it is always carried out. The first sample after a new
  // segment is marked, and later ones only if their packet says so.
  sample->SetDiscontinuity(!discontinuity_sent_.exchange(true) || packet->discontinuity);
  sample->SetSyncPoint(packet->sync_point);
  // Times count from the start of the segment, so a negative start lies before the point that was
  // asked for.
  sample->SetPreroll(has_time && packet->start < 0);
  return S_OK;
}

HRESULT BaseSplitterOutputPin::ReallocateBuffers(LONG size) {
  AllocatorProperties properties;
  HRESULT result = allocator()->GetProperties(&properties);
  if (FAILED(result)) return result;
  properties.size = size;
  AllocatorProperties actual;
  result = allocator()->Decommit();
  if (SUCCEEDED(result)) result = allocator()->SetProperties(&properties, &actual);
  if (result == VFW_E_BUFFERS_OUTSTANDING) {
    // Only a flush brings back what is held downstream. It costs the queued sound.
    result = BaseOutputPin::DeliverBeginFlush();
    // Both calls name the base class on purpose: the overrides here would also reset has_ended_
    // and flush_event_ and post flush tasks to the very thread this runs on.
    if (SUCCEEDED(result)) result = BaseOutputPin::DeliverEndFlush();
    if (SUCCEEDED(result)) result = allocator()->SetProperties(&properties, &actual);
  }
  return FAILED(result) ? result : allocator()->Commit();
}

HRESULT BaseSplitterOutputPin::DeliverEndOfStream() {
  // The connection is tested first, so an unconnected pin does not get marked as ended. A second
  // end is swallowed until DeliverEndFlush clears the mark.
  const bool is_news = IsConnected() && !has_ended_.exchange(true);
  return is_news ? BaseOutputPin::DeliverEndOfStream() : S_OK;
}

HRESULT BaseSplitterOutputPin::DeliverBeginFlush() {
  // Goes downstream without thread_lock_ and ahead of the posted task, because a delivery blocked
  // downstream has to return before that task can run.
  const HRESULT result = IsConnected() ? BaseOutputPin::DeliverBeginFlush() : S_OK;
  base::AutoLock hold(thread_lock_);
  if (!delivery_thread_.IsRunning()) {
    // No task will come to signal the event, so a waiter must not be left with it reset.
    flush_event_->Signal();
    return result;
  }
  // Reset comes before posting; the other way round, the task could signal first and the signal
  // would be lost.
  flush_event_->Reset();
  delivery_thread_.message_loop()->PostTask("BaseSplitterOutputPin::DeliverBeginFlush", [this] {
    OnBeginFlushOnThread();
    flush_event_->Signal();
  });
  return result;
}

HRESULT BaseSplitterOutputPin::DeliverEndFlush() {
  has_ended_ = false;
  const HRESULT result = IsConnected() ? BaseOutputPin::DeliverEndFlush() : S_OK;
  base::AutoLock hold(thread_lock_);
  if (delivery_thread_.IsRunning()) {
    delivery_thread_.message_loop()->PostTask("BaseSplitterOutputPin::DeliverEndFlush",
                                              [this] { OnEndFlushOnThread(); });
  }
  return result;
}

HRESULT BaseSplitterOutputPin::DeliverNewSegment(REFERENCE_TIME start, REFERENCE_TIME stop,
                                                 double rate) {
  if (!IsConnected()) return S_OK;
  BaseOutputPin::DeliverNewSegment(start, stop, rate);
  Restart();
  // Makes MakeSample mark the next sample as a discontinuity.
  discontinuity_sent_ = false;
  return S_OK;
}

std::optional<WAVEFORMATEX> BaseSplitterOutputPin::ConnectedFormat() {
  MediaType type;
  const bool is_wave =
      SUCCEEDED(ConnectionMediaType(&type)) && type.format_type == FORMAT_WaveFormatEx;
  const auto* wave = type.Format<WAVEFORMATEX>();
  return is_wave && wave ? std::optional(*wave) : std::nullopt;
}

HRESULT BaseSplitterOutputPin::GetFormatName(char* buffer, int32_t size) {
  MediaContainer* container = splitter_->container();
  return container ? GiveName(container->GetFormatName(), buffer, size) : E_POINTER;
}

}  // namespace playcore
