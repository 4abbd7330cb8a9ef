/*
 * Passes sound from a writer to the driver's callback through one ring per output channel. Writing
 * splits interleaved frames into channels, reading fills the driver's buffers. Both treat the
 * rings alike, so the first one can speak for the others about space. One lock guards the contents
 * of the rings and the count of frames asked for after the sound has run out. Until a layout is
 * configured there is no space to write to.
 */
#include "playcore/audio/output/exclusive/asio_buffer.h"

#include <algorithm>
#include <cstring>

namespace playcore {
namespace {

template <int kSampleSize>
void Gather(const char* frame, int frame_size, int count, char* samples) {
  for (; count > 0; --count, frame += frame_size, samples += kSampleSize) {
    std::memcpy(samples, frame, kSampleSize);
  }
}

}  // namespace

bool ASIOBuffer::Configure(const Layout& layout) {
  // DSD packs eight one-bit samples into a byte.
  const int frames = IsDsdType(layout.type) ? layout.rate / 8 : layout.rate;
  const int64_t bytes = int64_t{frames} * AsioSampleSize(layout.type);
  if (bytes <= 0 || layout.outputs <= 0 || bytes * layout.outputs > (1 << 30)) return false;
  if (layout == layout_) return true;
  layout_ = layout;
  rings_.clear();
  for (int i = 0; i < layout.outputs; ++i) rings_.emplace_back(static_cast<int>(bytes));
  return true;
}

int ASIOBuffer::Write(const void* frames, int count) {
  constexpr decltype(&Gather<1>) kGather[] = {&Gather<1>, &Gather<2>, &Gather<3>, &Gather<4>};
  // With a single writer this still holds at the lock below, since a read only adds space.
  count = std::min(count, FreeFrames());
  const int size = sample_size();
  const int bytes = count * size;
  // Before the lock, which the driver's callback may be waiting for.
  char* split = split_.Reserve(rings_.size() * bytes);
  for (size_t i = 0; i < rings_.size(); ++i) {
    // More outputs than stream channels repeat them: four outputs of a stereo stream get channels
    // 0, 1, 0, 1.
    const size_t channel = i % layout_.stream_channels;
    kGather[size - 1](static_cast<const char*>(frames) + channel * size,
                      layout_.stream_channels * size, count, split + i * bytes);
  }
  std::lock_guard hold(lock_);
  for (size_t i = 0; i < rings_.size(); ++i) rings_[i].Write(split + i * bytes, bytes);
  after_the_end_ = 0;
  return count;
}

int ASIOBuffer::Read(std::span<const ASIOBufferInfo> buffers, int half, int count) {
  std::lock_guard hold(lock_);
  int bytes = 0;
  for (size_t i = 0; i < rings_.size(); ++i) {
    bytes = rings_[i].Read(buffers[i].buffers[half], count * sample_size());
  }
  // Only a read that finds nothing counts; a partial one doesn't.
  if (bytes == 0) after_the_end_ += count;
  return bytes / sample_size();
}

int ASIOBuffer::FreeFrames() const {
  std::lock_guard hold(lock_);
  return rings_.empty() ? 0 : rings_[0].Free() / sample_size();
}

int ASIOBuffer::HeldFrames() const {
  std::lock_guard hold(lock_);
  return rings_.empty() ? 0 : rings_[0].Used() / sample_size();
}

int64_t ASIOBuffer::FramesAfterTheEnd() const {
  std::lock_guard hold(lock_);
  return after_the_end_;
}

void ASIOBuffer::Reset() {
  std::lock_guard hold(lock_);
  for (zenmo::RingBuffer& ring : rings_) ring.Reset();
}

}  // namespace playcore
