/*
 * Splits a media file into packets per track and feeds them to the output pins. Open makes a pin
 * and a queue for each track, with the same index. While streaming, the pins' threads call
 * NextPacket, which takes from the track's queue or reads on through ReadPacket; for an arriving
 * stream, ReadAhead alone does the reading. queues_mutex_ guards the queues, and changed_ wakes
 * those who wait for packets, room or the end. A seek is StopStreaming followed by StartStreaming,
 * so queue state doesn't outlive a run.
 */
#include "codecs/splitter.h"

#include <algorithm>

#include "platform/graph/sound_led_clock.h"
#include "playcore/include/source_stream.h"

namespace codecs {
namespace {

// Of all tracks. One may have its next packet far behind those of the others.
constexpr int64_t kMostQueuedBytes = 64 << 20;
// Bounds tracks of tiny packets, which the limit on bytes would hardly stop: 50,000 of 100 bytes
// are only 5 MB.
constexpr size_t kMostQueuedPackets = 50'000;
// From one packet to the next. More is a jump of the times, as between the songs of a radio.
constexpr int64_t kLongestStep = 10 * kUnitsPerSecond;

}  // namespace

// Adds up the time to be heard, not the file's times. With `from` at 100 and last_end at 0, a
// packet that ends at 130 adds 30. Steps backwards and long jumps add nothing, but last_end
// follows them, so counting goes on from the new place.
void Splitter::Queue::Push(MediaFile::Packet packet, int64_t from) {
  const int64_t step = std::max(packet.end, from) - std::max(last_end, from);
  if (step > 0 && step <= kLongestStep) last_mark += step;
  last_end = packet.end;
  bytes += packet.data->size;
  packets.push_back({std::move(packet), last_mark});
}

Splitter::Splitter(IUnknown* outer)
    : ImplementsOn("Media file splitter", outer, &lock_, kClsid, nullptr), input_(this, &lock_) {}

Splitter::~Splitter() { StopStreaming(); }

// ---- Connections

base_classes_port::BasePin* Splitter::GetPin(int index) {
  const int outputs = static_cast<int>(outputs_.size());
  if (index == outputs) return &input_;
  return index >= 0 && index < outputs ? outputs_[index].get() : nullptr;
}

HRESULT Splitter::Open(scoped_refptr<IAsyncReader> reader) {
  // Nothing is assigned before the file is known to open, except file_ itself. The pins are made
  // after it because they may ask for it.
  file_ = MediaFile::Open(zenmo::Query<ISourceStream>(reader), MediaFile::Pictures::kWith);
  if (!file_) return VFW_E_UNKNOWN_FILE_TYPE;
  translator_ = zenmo::Query<IFaultTranslator>(reader);
  arriving_ = zenmo::Query<ISourceStreamBuffering>(reader);
  reader_ = std::move(reader);
  duration_ = file_->duration();
  start_position_ = 0;
  stop_position_ = -1;
  queues_ = std::vector<Queue>(file_->track_count());
  for (int track = 0; track < file_->track_count(); ++track) {
    outputs_.push_back(std::make_unique<SplitterOutputPin>(this, &lock_, track));
  }
  IncrementPinVersion();
  return S_OK;
}

void Splitter::Close() {
  for (auto& pin : outputs_) {
    if (scoped_refptr<IPin> partner = pin->partner()) partner->Disconnect();
    pin->Disconnect();
    former_outputs_.push_back(std::move(pin));
  }
  outputs_.clear();
  IncrementPinVersion();
  queues_.clear();
  file_ = nullptr;
  SetListener(nullptr);  // the stream may still hold us for its own
  arriving_ = nullptr;
  translator_ = nullptr;
  reader_ = nullptr;
}

// ---- States and seeks

HRESULT Splitter::Pause() {
  base::AutoLock hold(lock_);
  // Asked before BaseFilter::Pause changes the state. A pause while running leaves the threads as
  // they are.
  const bool starts = IsStopped() && !sync_mode_;
  const HRESULT result = BaseFilter::Pause();
  return SUCCEEDED(result) && starts ? StartStreaming() : result;
}

HRESULT Splitter::Stop() {
  base::AutoLock hold(lock_);
  StopStreaming();
  return BaseFilter::Stop();
}

HRESULT Splitter::StartStreaming() {
  cancelled_ = false;
  // Only noted here: the first ReadPacket moves the file, on the thread that reads.
  seek_target_ = start_position_;
  at_end_ = false;
  streaming_ = true;
  // The track of pictures, if there is one, is the last. When nobody takes it, the file needn't
  // deliver it.
  if (!outputs_.empty() && outputs_.back()->is_video() && !outputs_.back()->IsConnected()) {
    file_->DropPictures();
  }
  prebuffering_ = arriving_ != nullptr;
  Reset();
  if (arriving_) {
    arriving_->SetListener(this);
    if (!read_ahead_thread_.Start()) return E_FAIL;
    read_ahead_thread_.message_loop()->PostTask(FROM_HERE, [this] { ReadAhead(); });
  }
  for (auto& pin : outputs_) {
    if (!pin->IsConnected()) continue;
    if (!pin->Start(start_position_, stop_position_ < 0 ? INT64_MAX : stop_position_.load())) {
      return E_FAIL;
    }
  }
  return S_OK;
}

void Splitter::StopStreaming() {
  if (!std::exchange(streaming_, false)) return;
  {
    // Under the lock, so that no thread can check cancelled_ and then fall asleep after the
    // notification.
    std::lock_guard hold(queues_mutex_);
    cancelled_ = true;
    changed_.notify_all();
  }
  // Flushing the reader and the pins frees threads that are blocked in a read or a delivery. All
  // pins are flushed before the first wait, and flushing ends only when the threads are gone.
  reader_->BeginFlush();
  for (auto& pin : outputs_) pin->DeliverBeginFlush();
  for (auto& pin : outputs_) pin->WaitForEnd();
  read_ahead_thread_.Stop();
  reader_->EndFlush();
  for (auto& pin : outputs_) pin->DeliverEndFlush();
  for (Queue& queue : queues_) queue = Queue();
}

HRESULT Splitter::GetDuration(LONGLONG* out) {
  if (!out) return E_POINTER;
  *out = duration_;
  return S_OK;
}

HRESULT Splitter::GetStopPosition(LONGLONG* out) {
  if (!out) return E_POINTER;
  const int64_t stop = stop_position_;
  *out = stop < 0 ? duration_.load() : stop;
  return S_OK;
}

HRESULT Splitter::SetPositions(LONGLONG* current, DWORD current_flags, LONGLONG* stop,
                               DWORD stop_flags) {
  const DWORD current_mode = current_flags & AM_SEEKING_PositioningBitsMask;
  const DWORD stop_mode = stop_flags & AM_SEEKING_PositioningBitsMask;
  if ((current_mode && !current) || (stop_mode && !stop)) return E_POINTER;
  // Relative and incremental modes have higher values than the absolute one. All checks come
  // before StopStreaming, so a refused call doesn't disturb playback.
  if (current_mode > AM_SEEKING_AbsolutePositioning || stop_mode > AM_SEEKING_AbsolutePositioning) {
    return E_NOTIMPL;
  }
  base::AutoLock hold(lock_);
  const bool was_streaming = streaming_;
  StopStreaming();
  if (current_mode) start_position_ = *current;
  if (stop_mode) stop_position_ = *stop;
  return was_streaming ? StartStreaming() : S_OK;
}

// ---- A stream that is still arriving

bool Splitter::AreQueuesFull() const {
  int64_t bytes = 0;
  size_t packets = 0;
  for (const Queue& queue : queues_) {
    bytes += queue.bytes;
    packets += queue.packets.size();
  }
  return bytes >= kMostQueuedBytes || packets >= kMostQueuedPackets;
}

bool Splitter::IsBufferFull() {
  // With a FullBuffer of 5 s and an InitialBuffer of 2 s, full means more than 10 s.
  return GetBufferedDuration() > 2 * std::max(FullBuffer(), InitialBuffer());
}

bool Splitter::IsFarEnoughAhead() {
  // An empty queue of a connected, wanted track calls for reading however much the others hold.
  // When no track is wanted, there is nothing to read for.
  bool is_wanted = false;
  for (size_t track = 0; track < queues_.size(); ++track) {
    if (!queues_[track].wanted || !outputs_[track]->IsConnected()) continue;
    if (queues_[track].packets.empty()) return false;
    is_wanted = true;
  }
  return !is_wanted || IsBufferFull();
}

void Splitter::ReadAhead() {
  const int64_t stop = stop_position_ < 0 ? INT64_MAX : stop_position_.load();
  const auto is_past_stop = [stop](const Queue& queue) { return queue.last_end >= stop; };
  bool told_end = false;
  TellClockIfPrebuffering(this, true);
  std::unique_lock hold(queues_mutex_);
  while (!cancelled_ && !at_end_) {
    const bool full = AreQueuesFull();
    SetQueuesFull(full);
    if (full || IsFarEnoughAhead()) {
      changed_.wait(hold);
      continue;
    }
    ReadPacket(&hold);
    const bool has_all = at_end_ || std::ranges::any_of(queues_, is_past_stop);
    if (has_all && !std::exchange(told_end, true)) OnEndOfStream();
    // Full queues must end the prebuffering too: the tracks take nothing until it is over, so
    // there would never be room again.
    const bool may_begin =
        has_all || GetBufferedDuration() > GetPrebufferDuration() || AreQueuesFull();
    // Needs no notification of its own. ReadPacket has just sent one, and the woken threads can't
    // get the lock before this loop lets go of it, with the flag already cleared.
    if (may_begin && std::exchange(prebuffering_, false)) TellClockIfPrebuffering(this, false);
  }
  TellClockIfPrebuffering(this, false);
}

// ---- Synchronous mode

HRESULT Splitter::EnableSyncMode() {
  base::AutoLock hold(lock_);
  // Pause looks at sync_mode_ to decide on threads, so it may change only while stopped.
  if (!IsStopped()) return E_FAIL;
  sync_mode_ = true;
  return S_OK;
}

HRESULT Splitter::PushRange(int64_t start, int64_t stop) {
  if (!file_ || !sync_mode_ || !IsRunning()) return E_FAIL;
  if (start >= stop && start != -1 && stop != -1) return E_INVALIDARG;
  // A start of -1 becomes 0, and a stop of -1 means the end of the file.
  const int64_t from = std::clamp<int64_t>(start, 0, kLargestTime);
  const int64_t to = stop == -1 ? INT64_MAX : std::clamp(stop, from, kLargestTime);
  for (auto& pin : outputs_) {
    if (!pin->IsConnected()) continue;
    HRESULT result = pin->DeliverBeginFlush();
    if (SUCCEEDED(result)) result = pin->DeliverEndFlush();
    if (FAILED(result)) return result;
    pin->BeginSegment(from, to);
  }
  const HRESULT result = PushPackets(from, to);
  if (FAILED(result)) return result;
  for (auto& pin : outputs_) pin->DeliverEndOfStream();
  // S_FALSE tells that the file ended before the stop, which is no shortfall when none was given.
  return stop == -1 ? S_OK : result;
}

HRESULT Splitter::PushPackets(int64_t from, int64_t to) {
  file_->Seek(from);
  int64_t reached = 0;
  while (const std::optional<MediaFile::Packet> packet = file_->Read()) {
    if (packet->track >= std::ssize(outputs_) || !outputs_[packet->track]->IsConnected()) continue;
    if (packet->start >= to) return S_OK;
    const HRESULT result = outputs_[packet->track]->SendPacket(*packet, from);
    if (FAILED(result)) return result;
    reached = packet->end;
  }
  return reached >= to ? S_OK : S_FALSE;
}

// ---- On the threads of the output pins

bool Splitter::RunGuarded(const std::function<void()>& work) {
  try {
    if (translator_) return translator_->RunTranslated(work);
    work();
    return true;
  } catch (const std::bad_alloc&) {
    return false;
  }
}

std::optional<MediaFile::Packet> Splitter::NextPacket(int track) {
  std::unique_lock hold(queues_mutex_);
  Queue& own = queues_[track];
  const bool is_sound = !outputs_[track]->is_video();
  bool blocked = false;
  // During prebuffering even a queued packet has to wait. At the end of the file the wait is over,
  // but what is still queued goes out, one packet for each call.
  while (!cancelled_ && (own.packets.empty() || prebuffering_) && !at_end_) {
    const bool no_room = AreQueuesFull();
    // A slow stream takes minutes to fill the queues.
    const bool lacks_sound = is_sound && (no_room || IsBufferFull());
    // Counted once for each call, however often the loop turns, and taken back below, also when
    // cancelled. With two sound tracks blocked, the clock hears of the release only when both have
    // gone on.
    if (lacks_sound && !std::exchange(blocked, true)) {
      TellClockIfBlocked(this, ++blocked_tracks_ > 0);
    }
    // The lock is free during a read, so reading_ keeps a second thread away from the file.
    if (no_room || reading_ || arriving_) {
      changed_.wait(hold);
    } else {
      ReadPacket(&hold);
    }
  }
  if (blocked) TellClockIfBlocked(this, --blocked_tracks_ > 0);
  if (cancelled_ || own.packets.empty()) return std::nullopt;
  Queue::Entry entry = std::move(own.packets.front());
  own.packets.pop_front();
  own.bytes -= entry.packet.data->size;
  if (entry.mark > delivered_time()) UpdateDeliveredTime(entry.mark);
  // Taking a packet makes room, for which other tracks or ReadAhead may be waiting.
  changed_.notify_all();
  return std::move(entry.packet);
}

void Splitter::ReadPacket(std::unique_lock<std::mutex>* hold) {
  // Taken under the lock, so just one read of a run does the seek.
  const std::optional<int64_t> target = std::exchange(seek_target_, std::nullopt);
  std::optional<MediaFile::Packet> packet;
  reading_ = true;
  hold->unlock();
  RunGuarded([&] {
    if (target) file_->Seek(*target);
    packet = file_->Read();
    if (const auto duration = file_->MeasureArrivedSong()) duration_ = *duration;
  });
  hold->lock();
  reading_ = false;
  changed_.notify_all();
  // A fault or failed allocation that leaves no packet counts as the end of the file.
  at_end_ = !packet;
  // There are more tracks than there were, if the file has changed.
  if (!packet || packet->track >= std::ssize(outputs_)) return;
  Queue& queue = queues_[packet->track];
  // Packets that nobody will take are dropped, or they would fill the queues and stall the other
  // tracks.
  if (!queue.wanted || !outputs_[packet->track]->IsConnected()) return;
  queue.Push(std::move(*packet), start_position_);
  if (queue.last_mark > demuxed_time()) UpdateDemuxedTime(queue.last_mark);
}

void Splitter::OnTrackEnded(int track) {
  std::lock_guard hold(queues_mutex_);
  // Emptying the queue gives its room back at once. StopStreaming makes the track wanted again for
  // the next run.
  queues_[track] = Queue();
  queues_[track].wanted = false;
  changed_.notify_all();
}

}  // namespace codecs
