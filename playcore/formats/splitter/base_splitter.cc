/*
 * Moves packets from a container to the queues of the output pins, on a thread that works through
 * posted tasks. Pause and seeks start a run: it repositions the container, reads some packets
 * ahead, announces a segment, and then repeats DemuxLoop, which posts itself again after each
 * batch. Stop and seeks first cancel the run and flush the reader and the pins, so that the thread
 * comes free. PushRange does the whole job on the caller's thread instead, in sync mode. Where
 * Pause and Stop nest the locks, held_lock comes first, then thread_lock_, then pins_lock_.
 */
#include "playcore/formats/splitter/base_splitter.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <thread>
#include <utility>

#include "platform/graph/media_time.h"
#include "platform/graph/sound_led_clock.h"
#include "playcore/common/structured_exception.h"
#include "playcore/include/player_settings.h"

namespace playcore {
namespace {

// How far the reading may be ahead of the sound before it slows down.
constexpr int64_t kUnhurriedAhead = 20'000'000;
// A file may claim that a great deal of data lasts no time at all.
constexpr int64_t kMostBytesAhead = 64 << 20;
// Both bounds hold for the packets read ahead after a seek and, separately, for the queues of all
// pins together. The one on bytes is 67,108,864.
constexpr int64_t kMostPacketsAhead = 50'000;
// Until the next look when it is far enough ahead. Seeks don't wait for it.
constexpr base::TimeDelta kIdlePause = base::TimeDelta::FromMilliseconds(50);

}  // namespace

// The first flag belongs to no run. It is there so that whoever cancels needs no check for null.
BaseSplitter::BaseSplitter(const char* name, IUnknown* outer, REFCLSID clsid, HRESULT* result)
    : ImplementsOn(name, outer, &held_lock, clsid, result),
      input_pin_(this, &held_lock, result),
      demux_thread_(name),
      flag_(new base::CancellationFlag) {}

// The thread must end here and not with its member: saved_ and flag_ are declared behind it, so
// they would be destroyed while a task may still use them.
BaseSplitter::~BaseSplitter() {
  flag_->Cancel();
  demux_thread_.Stop();
}

// ---- Pins and connections

int BaseSplitter::GetPinCount() {
  base::AutoLock hold(pins_lock_);
  return static_cast<int>(output_pins_.size()) + 1;
}

// With two outputs, 0 and 1 are the outputs by rising stream number, 2 is the input, and anything
// else gives null. The pointer outlives the lock because removed pins are kept, not deleted.
base_classes_port::BasePin* BaseSplitter::GetPin(int index) {
  base::AutoLock hold(pins_lock_);
  const int outputs = static_cast<int>(output_pins_.size());
  if (index == outputs) return &input_pin_;
  if (index < 0 || index > outputs) return nullptr;
  return std::next(output_pins_.begin(), index)->second.get();
}

void BaseSplitter::AddOutputPin(std::unique_ptr<BaseSplitterOutputPin> pin) {
  base::AutoLock hold(pins_lock_);
  pin->set_has_thread(!sync_mode_);
  // Read before the move empties the pointer. If the stream number is already taken, the map keeps
  // its first pin and the new one is dropped.
  const int32_t stream_number = pin->stream_number();
  output_pins_.emplace(stream_number, std::move(pin));
}

HRESULT BaseSplitter::RemoveOutputPins() {
  if (!IsStopped()) return VFW_E_NOT_STOPPED;
  base::AutoLock hold(pins_lock_);
  for (auto& [stream, pin] : output_pins_) {
    if (scoped_refptr<IPin> partner = pin->partner()) partner->Disconnect();
    pin->Disconnect();
    removed_pins_.push_back(std::move(pin));
  }
  output_pins_.clear();
  return S_OK;
}

HRESULT BaseSplitter::OnInputCompleteConnect() {
  // Stays null when the source doesn't offer the interface; the notices of prebuffering are then
  // left out.
  arriving_ = zenmo::Query<ISourceStreamBuffering>(reader());
  HRESULT result = RemoveOutputPins();
  if (FAILED(result)) return result;
  container_ = CreateContainer();
  if (!container_) return kUnrecognised;
  if (!IsDetecting()) container_->strictStart = false;
  // A container that fails to open is let go at once, so that no later call takes it for a usable
  // one.
  if (!container_->Open()) {
    container_ = nullptr;
    return kUnrecognised;
  }
  result = CreateOutputPins();
  if (FAILED(result)) return result;
  IncrementPinVersion();
  // The first Reposition on the new container has to call Prepare again.
  prepared_ = false;
  duration_ = container_->durationKnown ? container_->duration.load() : kUnknownDuration;
  segment_start_ = 0;
  current_position_ = 0;
  return S_OK;
}

void BaseSplitter::OnInputBreakConnect() {
  RemoveOutputPins();
  IncrementPinVersion();
  SetListener(nullptr);  // the stream may still hold us for its own
  arriving_ = nullptr;
  {
    // A host may be in ContainerDuration at this moment. With the lock it finds either the whole
    // container or null, for which it answers 0.
    std::lock_guard hold(container_lock_);
    container_ = nullptr;
  }
  duration_ = 0;
  segment_start_ = 0;
  current_position_ = 0;
}

// ---- States

HRESULT BaseSplitter::Pause() {
  // If the thread is already going, as when a running graph is paused, the run continues and only
  // the state changes. In sync mode neither the thread nor the pins are started here; PushRange
  // starts the pins.
  base::AutoLock hold(held_lock);
  if (!sync_mode_) {
    base::AutoLock hold_thread(thread_lock_);
    if (!demux_thread_.IsRunning()) {
      const HRESULT result = StartAllPins();
      if (FAILED(result)) return result;
      if (!demux_thread_.Start()) return E_FAIL;
      Post("BaseSplitter::Pause", [this, flag = StartNewRun()] { StartDemuxing(flag); });
    }
  }
  state_ = FilterState::kPaused;
  return S_OK;
}

HRESULT BaseSplitter::Stop() {
  base::AutoLock hold(held_lock);
  base::AutoLock hold_thread(thread_lock_);
  if (demux_thread_.IsRunning()) {
    // The flush makes a read that is waiting for the source return; without it, stopping the
    // thread could take as long as the source does. The flush of the pins ends only after the
    // thread has gone, so no old packet can follow it.
    BeginFlushAll();
    demux_thread_.Stop();
    WaitForPinFlushes();
    EndFlushAll();
  }
  const HRESULT result = StopAllPins();
  if (FAILED(result)) return result;
  state_ = FilterState::kStopped;
  return S_OK;
}

HRESULT BaseSplitter::StartAllPins() {
  // Pause comes here with the lock held, PushRange without it.
  base::AutoLock hold_filter(held_lock);
  base::AutoLock hold(pins_lock_);
  for (auto& [stream, pin] : output_pins_) {
    const HRESULT result = pin->Active();
    if (FAILED(result)) return result;
  }
  ChooseReferenceStream();
  return S_OK;
}

HRESULT BaseSplitter::StopAllPins() {
  base::AutoLock hold(pins_lock_);
  for (auto& [stream, pin] : output_pins_) {
    const HRESULT result = pin->Inactive();
    if (FAILED(result)) return result;
  }
  return S_OK;
}

// The marks of buffering follow the first stream that is played.
void BaseSplitter::ChooseReferenceStream() {
  // Needs pins_lock_ held. With stream 1 unconnected and 2 and 3 connected the choice is 2; with
  // none connected it is 1, and without pins the old value stays.
  auto played = std::ranges::find_if(output_pins_,
                                     [](const auto& entry) { return entry.second->IsConnected(); });
  if (played == output_pins_.end()) played = output_pins_.begin();
  if (played != output_pins_.end()) reference_stream_ = played->first;
}

// ---- Seeks

void BaseSplitter::SetPositionImpl(int64_t position) {
  base::AutoLock hold(thread_lock_);
  if (!demux_thread_.IsRunning()) {
    // StartDemuxing picks this up when the next run begins.
    if (position != kStay) segment_start_ = position;
    return;
  }
  BeginFlushAll();
  // The signal comes from behind the task that is running now, so after the wait the thread has
  // left the reader. Ending the reader's flush earlier would let the old task read on. Called on
  // the demultiplexing thread itself, this would wait for ever.
  base::WaitableEvent acknowledged(true, false);
  Post("BaseSplitter::SetPositionImpl", [&acknowledged] { acknowledged.Signal(); });
  acknowledged.Wait();
  if (reader()) reader()->EndFlush();
  // Nobody reads now: until the first packet comes this is where we are.
  if (position != kStay) current_position_ = position;
  // With kStay this seeks to where the reading was. The pins are still flushing; SeekPrivate ends
  // that.
  Post("BaseSplitter::SetPositionImpl", [this, position = current_position_.load(),
                                         flag = StartNewRun()] { SeekPrivate(position, flag); });
}

BaseSplitter::Flag BaseSplitter::StartNewRun() {
  // Old tasks hold their own reference to the old flag, so it stays cancelled for them. The
  // callers hold thread_lock_.
  flag_->Cancel();
  flag_ = new base::CancellationFlag;
  return flag_;
}

void BaseSplitter::Post(const char* from, base::Closure task) {
  demux_thread_.message_loop()->PostTask(from, task);
}

void BaseSplitter::BeginFlushAll() {
  // Comes before the flush: a read that is cut short looks like the end of the data to
  // ReadAndDeliver, and the end it then queues must already carry a cancelled flag.
  flag_->Cancel();
  if (reader()) reader()->BeginFlush();
  base::AutoLock hold(pins_lock_);
  for (auto& [stream, pin] : output_pins_) pin->DeliverBeginFlush();
}

void BaseSplitter::WaitForPinFlushes() {
  // The events are collected under the lock but awaited without it, so that other threads can
  // reach the pins meanwhile. The shared pointers keep each event alive until then.
  std::vector<std::shared_ptr<base::WaitableEvent>> events;
  {
    base::AutoLock hold(pins_lock_);
    for (auto& [stream, pin] : output_pins_) events.push_back(pin->flush_event());
  }
  for (const auto& event : events) event->Wait();
}

void BaseSplitter::EndFlushAll() {
  if (reader()) reader()->EndFlush();
  base::AutoLock hold(pins_lock_);
  for (auto& [stream, pin] : output_pins_) pin->DeliverEndFlush();
}

void BaseSplitter::DeliverNewSegmentAll(int64_t start) {
  {
    base::AutoLock hold(pins_lock_);
    for (auto& [stream, pin] : output_pins_) pin->DeliverNewSegment(start, StopOrDuration(), 1.0);
  }
  OnNewSegment();
}

void BaseSplitter::DeliverEndOfStreamAll(const Flag& flag) {
  OnEndOfStream();
  base::AutoLock hold(pins_lock_);
  // A null packet marks the end. It goes through the queue, so the packets before it are still
  // delivered.
  for (auto& [stream, pin] : output_pins_) pin->QueuePacket(nullptr, flag);
}

// ---- On the demultiplexing thread

void BaseSplitter::StartDemuxing(const Flag& flag) {
  if (flag->is_cancelled()) return;
  const int64_t position = segment_start_;
  set_seeking(true);
  const bool ready = Reposition(position, flag);
  set_seeking(false);
  BeginSegment(ready, position, flag);
}

void BaseSplitter::SeekPrivate(int64_t position, const Flag& flag) {
  // The flag isn't asked first, because the flush of the pins must be ended even if this run is
  // already cancelled. The new segment has to come after that end.
  const bool ready = Reposition(position, flag);
  WaitForPinFlushes();
  EndFlushAll();
  BeginSegment(ready, position, flag);
}

bool BaseSplitter::Reposition(int64_t position, const Flag& flag) {
  if (arriving_) TellClockIfPrebuffering(this, true);
  // PreBuffer and RoutePacket count from here. If the container lands on an earlier packet, that
  // packet gets a negative start.
  segment_start_ = position;
  Reset();
  out_of_memory_ = false;
  if (arriving_) arriving_->SetListener(this);
  saved_.clear();
  if (!container_) return false;
  try {
    if (!prepared_) {
      container_->Prepare();
      prepared_ = !flag->is_cancelled();  // else its reads were cut short
    }
    if (!container_->Seek(position, nullptr)) return false;
    PreBuffer();
    return true;
  } catch (const StructuredException& fault) {
    ReportException(fault);
    return false;
  } catch (const std::bad_alloc&) {
    saved_.clear();
    return false;
  }
}

// Reads ahead until there is enough to begin with.
void BaseSplitter::PreBuffer() {
  int64_t bytes = 0;
  // Only the reference stream moves the first mark, so the bounds on bytes and packets also end
  // the loop for a file in which that stream is rare or missing.
  while (pre_buffered_ahead() <= GetPrebufferDuration() && bytes < kMostBytesAhead &&
         std::ssize(saved_) < kMostPacketsAhead) {
    PacketList packets;
    if (!container_->ReadNext(packets) || packets.empty()) return;
    for (const auto& packet : packets) {
      bytes += packet->data.length();
      if (packet->stream_number == reference_stream()) {
        UpdatePreBufferedTime(packet->stop - segment_start_);
      }
    }
    // The reference may have ended before.
    const int64_t reached = packets.back()->stop - segment_start_;
    // This empties the list, so the time reached is taken before. With a prebuffer of 5,000,000
    // the reading stops once a batch ends more than 25,000,000 behind the start, even if the
    // reference has sent nothing.
    saved_.splice(saved_.end(), packets);
    if (reached > GetPrebufferDuration() + kUnhurriedAhead) return;
  }
}

void BaseSplitter::BeginSegment(bool ready, int64_t start, const Flag& flag) {
  if (arriving_) TellClockIfPrebuffering(this, false);
  // A failed start still ends every stream, so that the graph isn't left waiting for packets.
  if (!ready) {
    DeliverEndOfStreamAll(flag);
    return;
  }
  DeliverNewSegmentAll(start);
  Post("BaseSplitter::DemuxLoop", [this, flag] { DemuxLoop(flag); });
}

void BaseSplitter::DemuxLoop(const Flag& flag) {
  // One pass handles one batch and then posts the next, so a seek's task waits for the current
  // pass at most. A pass left over from an old run ends here.
  if (flag->is_cancelled()) return;
  bool goes_on = true;
  base::TimeDelta pause;
  try {
    if (IsOutputFull()) {
      OnDemuxIdle(flag.get());
      pause = kIdlePause;
    } else {
      goes_on = ReadAndDeliver(flag);
    }
  } catch (const StructuredException& fault) {
    // The fault ends this pass, not the run: goes_on is still true, and the next pass reads on.
    ReportException(fault);
  } catch (const std::bad_alloc&) {
    out_of_memory_ = true;
  }
  if (!goes_on) return;
  // A pin may have set this too, from its own thread. Reposition clears it for the next run.
  if (out_of_memory_) {
    NotifyEvent(EC_STREAM_ERROR_STOPPED, E_OUTOFMEMORY, 0);
    return DeliverEndOfStreamAll(flag);
  }
  demux_thread_.message_loop()->PostDelayedTask(
      "BaseSplitter::DemuxLoop", [this, flag] { DemuxLoop(flag); }, pause);
}

bool BaseSplitter::AreQueuesFull() {
  int64_t bytes = 0;
  int64_t packets = 0;
  base::AutoLock hold(pins_lock_);
  // The sums run over all pins: three with 20,000 packets each are full together, though none is
  // alone.
  for (auto& [stream, pin] : output_pins_) {
    bytes += pin->queued_bytes();
    packets += pin->queued_packets();
  }
  return bytes >= kMostBytesAhead || packets >= kMostPacketsAhead;
}

bool BaseSplitter::IsTrackUsedUp(bool only_sound) {
  base::AutoLock hold(pins_lock_);
  return std::ranges::any_of(output_pins_, [only_sound](const auto& entry) {
    const BaseSplitterOutputPin& pin = *entry.second;
    // A pin that has ended is left out, since its queue stays empty and would call for more
    // packets until the end of the run.
    return pin.IsConnected() && (pin.IsSound() || !only_sound) && pin.queued_packets() == 0 &&
           !pin.has_ended();
  });
}

bool BaseSplitter::IsOutputFull() {
  const bool queues_full = AreQueuesFull();
  SetQueuesFull(queues_full);
  // Say the buffer is 50,000,000, the graph is running and no track is used up. At 10,000,000
  // ahead the next batch is read at once, at 30,000,000 after a sleep of a millisecond, and at
  // 60,000,000 the output is full and DemuxLoop pauses. While the graph isn't running, it takes
  // more than 100,000,001 to be full.
  const int64_t ahead = demuxed_time() - coordinator_.leader_time();
  const int64_t buffer = FullBuffer();
  const bool has_enough = queues_full || ahead > (IsRunning() ? buffer : buffer * 2 + 1);
  TellClockIfBlocked(this, has_enough && IsTrackUsedUp(true));
  if (queues_full || ahead < kUnhurriedAhead) return queues_full;
  // A decoder holds pictures back until more packets come, or the end: that may lie far ahead.
  if (IsTrackUsedUp(false)) return false;
  std::this_thread::sleep_for(std::chrono::milliseconds(1));
  return has_enough;
}

// False at the end of the run.
bool BaseSplitter::ReadAndDeliver(const Flag& flag) {
  PacketList packets;
  const bool saved = !saved_.empty();
  // What PreBuffer read goes out first, as one batch, or the packets would leave out of order.
  if (saved) {
    packets.swap(saved_);
  } else if (!container_->ReadNext(packets) || packets.empty()) {
    DeliverEndOfStreamAll(flag);
    return false;
  }
  for (auto& packet : packets) {
    if (packet->start == MediaPacket::kNoTime) continue;
    // Once the delivery thread has it, it isn't ours to look at.
    const bool is_reference = packet->stream_number == reference_stream();
    const int64_t stop = packet->stop - segment_start_;
    if (!RoutePacket(std::move(packet), flag)) return false;
    // Balances UpdatePreBufferedTime in PreBuffer, which counted these packets; those read later
    // were never counted there.
    if (saved && is_reference) UpdateConsumedTime(stop);
  }
  return true;
}

// False when the packet begins behind the stop position, or the run is over.
bool BaseSplitter::RoutePacket(scoped_refptr<MediaPacket> packet, const Flag& flag) {
  if (flag->is_cancelled()) return false;
  current_position_ = packet->start;
  if (stop_position() >= 0 && packet->start >= stop_position()) {
    DeliverEndOfStreamAll(flag);
    return false;
  }
  const int32_t stream_number = packet->stream_number;
  // From here on times count from the segment: with a segment at 30,000,000 a start of 31,000,000
  // becomes 1,000,000. The stop position is compared before, as it counts from the start of the
  // file.
  const int64_t stop = packet->stop -= segment_start_;
  packet->start -= segment_start_;
  {
    base::AutoLock hold(pins_lock_);
    auto pin = output_pins_.find(stream_number);
    // Packets of a stream without a pin are dropped, and the run goes on.
    if (pin == output_pins_.end()) return true;
    const bool is_last = packet->is_last;
    pin->second->QueuePacket(std::move(packet), flag);
    // Ends this one stream while the others continue. The mark is read before the move, as the
    // packet is gone after it.
    if (is_last) pin->second->QueuePacket(nullptr, flag);
    // When the reference has ended, a stream that goes on takes its place.
    if (stop > demuxed_time() + kUnhurriedAhead && pin->second->IsConnected()) {
      reference_stream_ = stream_number;
    }
  }
  // Compared after a possible change of reference, so the new one moves the time forward with this
  // very packet.
  if (stream_number == reference_stream()) UpdateDemuxedTime(stop);
  return true;
}

// ---- On other threads

int64_t BaseSplitter::ContainerDuration() {
  std::lock_guard hold(container_lock_);
  return container_ ? container_->duration.load() : 0;
}

HRESULT BaseSplitter::EnableSyncMode() {
  // Allowed only while stopped, as a demultiplexing thread already started would go on beside
  // PushRange. Pins added later get the setting in AddOutputPin, and nothing switches it off.
  if (!IsStopped()) return E_FAIL;
  sync_mode_ = true;
  base::AutoLock hold(pins_lock_);
  for (auto& [stream, pin] : output_pins_) pin->set_has_thread(false);
  return S_OK;
}

HRESULT BaseSplitter::PushRange(int64_t start, int64_t stop) {
  if (!container_ || !sync_mode_ || !IsRunning()) return E_FAIL;
  // An end of -1 is open: as a start it is clamped to 0, as a stop it means up to the end of the
  // data.
  if (start >= stop && start != -1 && stop != -1) return E_INVALIDARG;
  HRESULT result = StartAllPins();
  if (FAILED(result)) return result;
  for (auto& [stream, pin] : output_pins_) {
    result = pin->DeliverBeginFlush();
    if (SUCCEEDED(result)) result = pin->DeliverEndFlush();
    if (FAILED(result)) return result;
  }
  if (!std::exchange(prepared_, true)) container_->Prepare();
  int64_t actual = 0;
  if (!container_->Seek(std::clamp<int64_t>(start, 0, kLargestTime), &actual)) return E_FAIL;
  // The segment begins where the seek really landed, and the packets are counted from there too.
  for (auto& [stream, pin] : output_pins_) pin->DeliverNewSegment(actual, stop, 1.0);

  int64_t reached = std::numeric_limits<int64_t>::min();
  PacketList packets;
  while ((stop == -1 || reached < stop) && container_->ReadNext(packets) && !packets.empty()) {
    for (const auto& packet : packets) {
      // A track that nobody takes may be ahead of the sound, and must not end the range.
      const auto pin = output_pins_.find(packet->stream_number);
      if (pin == output_pins_.end() || !pin->second->IsConnected()) continue;
      // Taken before PushPacket makes the times relative, since the stop it is compared with
      // counts from the start of the file.
      reached = std::max(reached, packet->stop);
      result = PushPacket(pin->second.get(), packet.get(), actual);
      if (FAILED(result)) return result;
    }
    packets.clear();
  }
  for (auto& [stream, pin] : output_pins_) pin->DeliverEndOfStream();
  // With a stop of 50,000,000 and data that ends at 48,000,000 the result is S_FALSE.
  return stop == -1 || reached >= stop ? S_OK : S_FALSE;
}

HRESULT BaseSplitter::PushPacket(BaseSplitterOutputPin* pin, MediaPacket* packet,
                                 int64_t segment_start) {
  // A packet without a time keeps its marker, which a subtraction would turn into an ordinary
  // time.
  if (packet->start != MediaPacket::kNoTime) {
    packet->start -= segment_start;
    packet->stop -= segment_start;
  }
  return pin->DeliverPacketNow(packet);
}

}  // namespace playcore
