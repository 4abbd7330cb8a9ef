/*
 * Keeps the queued samples in one piece at the start of a buffer, oldest first, with fill_
 * counting samples, not frames. The pushes get their space from Grow and then write it; the pops
 * copy from the front and leave the removal to Drop. Available decides for all of them how many
 * frames may leave.
 */
#include "dsp/engine/sample_fifo.h"

#include <algorithm>
#include <new>

#include "dsp/engine/pcm16.h"

namespace dsp {

// capacity_ needs channels_, and buffer_ needs capacity_: the members must stay declared in this
// order.
SampleFifo::SampleFifo(int channels, int capacity_in_frames)
    : channels_(channels),
      capacity_(channels_ * capacity_in_frames),
      buffer_(std::make_unique<float[]>(capacity_)) {}

float* SampleFifo::Grow(int frames) {
  if (frames < 0) return nullptr;
  size_t needed = fill_ + frames * channels_;
  if (needed > capacity_) {
    std::unique_ptr<float[]> larger(new (std::nothrow) float[needed]);
    if (!larger) return nullptr;
    std::copy_n(buffer_.get(), fill_, larger.get());
    buffer_ = std::move(larger);
    capacity_ = needed;
  }
  float* end = buffer_.get() + fill_;
  // The new frames count as held from here on, so the caller must write all of them.
  fill_ = needed;
  return end;
}

bool SampleFifo::Push(const float* samples, int frames) {
  float* end = Grow(frames);
  if (!end) return false;
  std::copy_n(samples, frames * channels_, end);
  return true;
}

bool SampleFifo::Push(const int16_t* samples, int frames) {
  float* end = Grow(frames);
  if (!end) return false;
  std::transform(samples, samples + frames * channels_, end, ToFloat);
  return true;
}

bool SampleFifo::PushSilence(int frames) {
  float* end = Grow(frames);
  if (!end) return false;
  std::fill_n(end, frames * channels_, 0.0f);
  return true;
}

int SampleFifo::Available(int frames, bool allow_partial) const {
  if (frames <= this->frames()) return std::max(frames, 0);
  return allow_partial ? this->frames() : 0;
}

int SampleFifo::Drop(int frames, bool allow_partial) {
  frames = Available(frames, allow_partial);
  size_t count = frames * channels_;
  // Moves the rest to the front: dropping 1 of 3 stereo frames shifts samples 2 to 5 to places 0
  // to 3.
  std::copy(buffer_.get() + count, buffer_.get() + fill_, buffer_.get());
  fill_ -= count;
  return frames;
}

int SampleFifo::Pop(float* samples, int frames, bool allow_partial) {
  frames = Available(frames, allow_partial);
  std::copy_n(buffer_.get(), frames * channels_, samples);
  return Drop(frames);
}

int SampleFifo::Pop(int16_t* samples, int frames, bool allow_partial) {
  frames = Available(frames, allow_partial);
  std::transform(buffer_.get(), buffer_.get() + frames * channels_, samples, ToPcm16);
  return Drop(frames);
}

}  // namespace dsp
