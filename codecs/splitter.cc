#include "codecs/splitter.h"

#include "playcore/include/source_stream.h"

namespace codecs {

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
  file_ = MediaFile::Open(zenmo::Query<ISourceStream>(reader));
  if (!file_) return VFW_E_UNKNOWN_FILE_TYPE;
  reader_ = std::move(reader);
  duration_ = file_->duration();
  start_position_ = 0;
  stop_position_ = -1;
  queues_.resize(file_->track_count());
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
  reader_ = nullptr;
}

// ---- States and seeks

HRESULT Splitter::Pause() {
  base::AutoLock hold(lock_);
  const bool starts = IsStopped();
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
  seek_target_ = start_position_;
  streaming_ = true;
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
  cancelled_ = true;
  reader_->BeginFlush();
  for (auto& pin : outputs_) pin->DeliverBeginFlush();
  for (auto& pin : outputs_) pin->WaitForEnd();
  reader_->EndFlush();
  for (auto& pin : outputs_) pin->DeliverEndFlush();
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

// ---- On the threads of the output pins

std::optional<MediaFile::Packet> Splitter::NextPacket(int track) {
  std::lock_guard hold(read_mutex_);
  if (cancelled_) return std::nullopt;
  if (seek_target_) {
    for (auto& queue : queues_) queue.clear();
    file_->Seek(*seek_target_);
    seek_target_.reset();
  }
  auto& own = queues_[track];
  while (own.empty()) {
    if (cancelled_) return std::nullopt;
    std::optional<MediaFile::Packet> packet = file_->Read();
    if (!packet) return std::nullopt;
    const size_t from = packet->track;  // more than there were, if the file has changed
    if (from < outputs_.size() && outputs_[from]->IsConnected()) {
      queues_[from].push_back(std::move(*packet));
    }
  }
  MediaFile::Packet packet = std::move(own.front());
  own.pop_front();
  return packet;
}

}  // namespace codecs
