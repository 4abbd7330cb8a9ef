// The base of all splitters: pulls bytes from the source filter through a
// container, and pushes the packets of each track out of a pin of its own.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "platform/base/waitable_event.h"
#include "platform/graph/base_filter.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/formats/splitter/base_splitter_input_pin.h"
#include "playcore/formats/splitter/base_splitter_output_pin.h"
#include "playcore/formats/splitter/media_container.h"
#include "playcore/formats/splitter/media_seeking.h"
#include "playcore/formats/splitter/splitter_faces.h"
#include "playcore/include/base_buffering_control.h"
#include "playcore/include/sync_media_data_pusher.h"

namespace playcore {

// Made before the filter that uses it.
struct LockHolder {
  base::Lock held_lock;
};

// The container and the output pins are there while the input is connected.
//
// A run begins with Pause, or with a seek, and has a flag of its own: all its
// tasks and packets carry it, and do nothing once it is cancelled. So a seek
// never waits for old tasks to drain, and they never come back to life. A run
// ends at the end of the data, at the stop position, with Stop, with the next
// seek, when a pin can't deliver, and when memory runs out. It reads ahead as far as
// the buffer's duration or, for a track that has no packet queued, on to its next one, unless
// the bounds on bytes and packets come first.
//
// Threads: the graph's connects, starts, stops and seeks. The demultiplexing
// thread, named after the filter, uses the container after Open. Each pin has a
// delivery thread. The source's threads call Invoke.
class BaseSplitter
    : private LockHolder,
      public zenmo::ImplementsOn<base_classes_port::BaseFilter, MediaSeeking, BufferingControl,
                                 IMediaTypeDetecting, ISyncMediaDataPusher> {
 public:
  BaseSplitter(const char* name, IUnknown* outer, REFCLSID clsid, HRESULT* result);
  ~BaseSplitter() override;

  // BaseFilter. The output pins in the order of their streams, then the input.
  int GetPinCount() override;
  base_classes_port::BasePin* GetPin(int index) override;
  HRESULT Stop() override;
  HRESULT Pause() override;

  // IMediaTypeDetecting
  HRESULT SetDetecting(bool detecting) override { return E_NOTIMPL; }
  bool IsDetecting() override { return true; }

  // ISyncMediaDataPusher
  HRESULT PushRange(int64_t start, int64_t stop) override;
  HRESULT EnableSyncMode() override;

  // From the input pin. An unrecognised stream fails with kUnrecognised, and
  // the graph builder tries the next splitter.
  HRESULT OnInputCompleteConnect();
  void OnInputBreakConnect();

  // From an output pin: the song ends there.
  void OnOutOfMemory() { out_of_memory_ = true; }

  // The stream whose packets move the marks of buffering.
  int32_t reference_stream() const { return reference_stream_; }
  MediaContainer* container() const { return container_.get(); }
  ParallelCoordinator* coordinator() { return &coordinator_; }

  static constexpr HRESULT kUnrecognised = ResultCode(0x80040248);

 protected:
  // What a format supplies: a container over the source, null when the source
  // won't do, and pins for its tracks. StreamSplitter has both for containers
  // that read an ISourceStream.
  virtual std::unique_ptr<MediaContainer> CreateContainer() = 0;
  virtual HRESULT CreateOutputPins() = 0;
  // Called while the output is full.
  virtual void OnDemuxIdle(base::CancellationFlag* flag) {}

  void AddOutputPin(std::unique_ptr<BaseSplitterOutputPin> pin);
  IAsyncReader* reader() const { return input_pin_.reader(); }
  base::Lock* lock() { return &held_lock; }

 private:
  using Flag = scoped_refptr<base::CancellationFlag>;

  int64_t ContainerDuration() override;
  PlayerSettings* settings() override { return PlayerSettings::GetInstance(); }
  void SetPositionImpl(int64_t position) override;

  // The tasks of a run.
  void StartDemuxing(const Flag& flag);
  void SeekPrivate(int64_t position, const Flag& flag);
  void DemuxLoop(const Flag& flag);

  bool Reposition(int64_t position, const Flag& flag);
  void PreBuffer();
  void BeginSegment(bool ready, int64_t start, const Flag& flag);
  bool IsOutputFull();
  bool AreQueuesFull();
  // Whether a track that is played has no packet queued.
  bool IsTrackUsedUp(bool only_sound);
  bool ReadAndDeliver(const Flag& flag);
  bool RoutePacket(scoped_refptr<MediaPacket> packet, const Flag& flag);
  void DeliverNewSegmentAll(int64_t start);
  void DeliverEndOfStreamAll(const Flag& flag);

  // For whoever starts, stops and seeks.
  Flag StartNewRun();
  void Post(const char* from, base::Closure task);
  HRESULT StartAllPins();
  HRESULT StopAllPins();
  void ChooseReferenceStream();
  void BeginFlushAll();
  void WaitForPinFlushes();
  void EndFlushAll();

  HRESULT RemoveOutputPins();
  static HRESULT PushPacket(BaseSplitterOutputPin* pin, MediaPacket* packet, int64_t segment_start);

  ParallelCoordinator coordinator_;
  BaseSplitterInputPin input_pin_;
  std::unique_ptr<MediaContainer> container_;
  std::mutex container_lock_;  // while it goes, and for a host that asks for its duration

  base::Lock pins_lock_;
  std::map<int32_t, std::unique_ptr<BaseSplitterOutputPin>> output_pins_;
  // Whoever still holds a pin holds the filter, not the pin.
  std::vector<std::unique_ptr<BaseSplitterOutputPin>> removed_pins_;

  base::Lock thread_lock_;  // for starting, stopping and seeking
  SETranslatedThread demux_thread_;
  bool sync_mode_ = false;
  Flag flag_;  // of the latest run

  std::atomic<int32_t> reference_stream_{1};
  std::atomic<bool> out_of_memory_{false};

  // For whoever reads.
  bool prepared_ = false;
  PacketList saved_;  // read ahead after a seek
};

}  // namespace playcore
