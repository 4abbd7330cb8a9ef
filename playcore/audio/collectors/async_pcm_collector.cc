#include "playcore/audio/collectors/async_pcm_collector.h"

#include <algorithm>

namespace playcore {

HRESULT AsyncPCMCollector::GetFormat(PlayInfo* out) const {
  if (!out) return E_POINTER;
  PcmFormat format;
  const HRESULT result = GetInputFormat(&format);
  if (FAILED(result)) return result;
  out->bits_per_sample = format.bytes_per_sample * 8;
  out->channels = std::min(format.channels, 2);
  out->sample_rate = format.sample_rate;
  return S_OK;
}

HRESULT AsyncPCMCollector::OnPCM(const void* data, int bytes) {
  PcmFormat format;
  if (!data || bytes <= 0 || FAILED(GetInputFormat(&format)) || format.bytes_per_sample == 0) {
    return E_FAIL;
  }
  std::span block(static_cast<const uint8_t*>(data), static_cast<size_t>(bytes));
  if (format.channels > 2) {
    const size_t frame = format.channels * format.bytes_per_sample;
    const size_t kept = 2 * format.bytes_per_sample;
    two_channels_.clear();
    for (; block.size() >= frame; block = block.subspan(frame)) {
      two_channels_.insert(two_channels_.end(), block.begin(), block.begin() + kept);
    }
    block = two_channels_;
  }

  std::unique_lock hold(mutex_);
  if (!IsOpen() || flushing_) return S_OK;
  block_ = block;
  Transfer();
  if (wanted_.empty()) changed_.notify_one();
  changed_.wait(hold, [this] { return block_.empty(); });
  return S_OK;
}

void AsyncPCMCollector::OnStartTime(REFERENCE_TIME start) {
  std::lock_guard hold(mutex_);
  if (first_start_) return;
  first_start_ = std::max<REFERENCE_TIME>(start, 0);
  changed_.notify_all();
}

REFERENCE_TIME AsyncPCMCollector::WaitForFirstStart() {
  std::unique_lock hold(mutex_);
  changed_.wait(hold, [this] { return first_start_ || at_end_ || !IsOpen(); });
  return first_start_.value_or(0);
}

HRESULT AsyncPCMCollector::Read(void* destination, int wanted, int* got) {
  if (!destination || !got) return E_INVALIDARG;
  if (wanted <= 0) return S_OK;
  std::unique_lock hold(mutex_);
  wanted_ = {static_cast<uint8_t*>(destination), static_cast<size_t>(wanted)};
  Transfer();
  if (block_.empty()) changed_.notify_one();
  changed_.wait(hold, [this] { return wanted_.empty() || at_end_ || !IsOpen(); });
  *got += wanted - static_cast<int>(wanted_.size());
  wanted_ = {};
  return S_OK;
}

void AsyncPCMCollector::Transfer() {
  const size_t size = std::min(block_.size(), wanted_.size());
  std::copy_n(block_.begin(), size, wanted_.begin());
  block_ = block_.subspan(size);
  wanted_ = wanted_.subspan(size);
}

template <class Change>
void AsyncPCMCollector::Signal(Change change) {
  std::lock_guard hold(mutex_);
  change();
  if (!IsOpen() || flushing_) block_ = {};
  changed_.notify_all();
}

void AsyncPCMCollector::Abort() {
  Signal([this] { aborted_ = true; });
}

void AsyncPCMCollector::ClearAbort() {
  Signal([this] { aborted_ = false; });
}

HRESULT AsyncPCMCollector::Pause() {
  Signal([this] { stopped_ = false; });
  return BasePCMCollector::Pause();
}

HRESULT AsyncPCMCollector::Stop() {
  Signal([this] { stopped_ = true, at_end_ = false; });
  return BasePCMCollector::Stop();
}

void AsyncPCMCollector::OnEndOfStream() {
  // It may have been on its way when a flush or a stop came.
  Signal([this] { at_end_ = !flushing_ && !stopped_; });
}

void AsyncPCMCollector::OnBeginFlush() {
  Signal([this] { flushing_ = true, at_end_ = false; });
}

void AsyncPCMCollector::OnEndFlush() {
  Signal([this] { flushing_ = false; });
}

}  // namespace playcore
