// An output pin of a splitter: carries one track, on a thread of its own.
#pragma once

#include <memory>
#include <vector>

#include "platform/base/cancellation_flag.h"
#include "platform/base/waitable_event.h"
#include "platform/graph/base_output_pin.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/formats/splitter/media_packet.h"
#include "playcore/formats/splitter/parallel_coordinator.h"
#include "playcore/include/base_audio_info.h"

namespace playcore {

class BaseSplitter;

// The demultiplexing thread queues packets and never waits; the pin's delivery
// thread hands them on. A delivery that fails cancels the flag of its run, and
// with it the run on all pins.
//
// A pin without a partner has no thread, succeeds in everything and swallows its
// packets.
class BaseSplitterOutputPin
    : public zenmo::ImplementsOn<base_classes_port::BaseOutputPin, BaseAudioInfo>,
      public ParallelCooperator {
 public:
  // `name` is also that of the delivery thread.
  BaseSplitterOutputPin(std::vector<MediaType> types, const char* name, BaseSplitter* filter,
                        base::Lock* lock, int32_t stream_number, HRESULT* result);
  ~BaseSplitterOutputPin() override;

  // From the demultiplexing thread. A null packet is the end of the stream.
  void QueuePacket(scoped_refptr<MediaPacket> packet, scoped_refptr<base::CancellationFlag> flag);
  // On the calling thread: without pacing, and without the marks of buffering.
  HRESULT DeliverPacketNow(MediaPacket* packet);

  // What has been queued and not yet delivered.
  int64_t queued_packets() const { return queued_packets_; }
  int64_t queued_bytes() const { return queued_bytes_; }
  // Since the last flush.
  bool has_ended() const { return has_ended_; }
  bool IsSound() const { return current_type().major_type == MEDIATYPE_Audio; }

  int32_t stream_number() const { return stream_number_; }
  // Signalled once the delivery thread has come past the last begin of a flush.
  const std::shared_ptr<base::WaitableEvent>& flush_event() const { return flush_event_; }
  // Before the pin becomes active.
  void set_has_thread(bool has_thread) { has_thread_ = has_thread; }

  // BaseOutputPin
  HRESULT Active() override;
  HRESULT Inactive() override;
  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT DeliverEndOfStream() override;
  HRESULT DeliverBeginFlush() override;
  HRESULT DeliverEndFlush() override;
  HRESULT DeliverNewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;

  // IGetAudioInfo
  HRESULT GetFormatName(char* buffer, int32_t size) override;

 protected:
  // On the delivery thread. A derived pin may hold packets back, and pass them
  // on through this one later.
  virtual HRESULT DeliverPacket(MediaPacket* packet, base::CancellationFlag* flag);
  virtual void OnBeginFlushOnThread() {}
  virtual void OnEndFlushOnThread() {}

  BaseSplitter* splitter() const { return splitter_; }

 private:
  void DeliveryTask(MediaPacket* packet, base::CancellationFlag* flag);
  // A buffer with the packet in it.
  HRESULT MakeSample(MediaPacket* packet, scoped_refptr<IMediaSample>* out);
  HRESULT ReallocateBuffers(LONG size);
  std::optional<WAVEFORMATEX> ConnectedFormat() override;

  SETranslatedThread delivery_thread_;
  base::Lock thread_lock_;  // for starting, stopping and posting
  BaseSplitter* const splitter_;
  const std::vector<MediaType> types_;
  const int32_t stream_number_;
  const std::shared_ptr<base::WaitableEvent> flush_event_;
  std::atomic<bool> discontinuity_sent_{false};
  std::atomic<bool> has_ended_{false};
  std::atomic<int64_t> queued_packets_{0};
  std::atomic<int64_t> queued_bytes_{0};
  bool has_thread_ = true;
};

}  // namespace playcore
