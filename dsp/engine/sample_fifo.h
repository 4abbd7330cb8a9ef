// A queue of interleaved samples between callers that hand in blocks of any
// size and effects that work in blocks of their own.
//
// A pop that finds too few frames moves nothing and answers 0: from this comes
// every effect's "0 frames until a whole block is ready".
//
// Allocates only when it has to hold more than ever before. One thread at a
// time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace dsp {

class SampleFifo {
 public:
  explicit SampleFifo(int channels, int capacity_in_frames = 1024);

  // False, and nothing changes, when there is no memory for the frames.
  bool Push(const float* samples, int frames);
  bool Push(const int16_t* samples, int frames);
  bool PushSilence(int frames);

  // The number of frames moved out: all that were asked for or none. With
  // `allow_partial` a queue that holds fewer gives what it has.
  int Pop(float* samples, int frames, bool allow_partial = false);
  int Pop(int16_t* samples, int frames, bool allow_partial = false);
  int Drop(int frames, bool allow_partial = false);
  void Clear() { fill_ = 0; }

  int frames() const { return static_cast<int>(fill_ / channels_); }
  // The samples held, oldest first. Valid until the next push, pop or drop.
  float* data() { return buffer_.get(); }

 private:
  // Where the new frames go, or null.
  float* Grow(int frames);
  // How many of the frames asked for can be had now.
  int Available(int frames, bool allow_partial) const;

  size_t channels_;
  size_t capacity_;  // in samples, like fill_
  size_t fill_ = 0;
  std::unique_ptr<float[]> buffer_;
};

}  // namespace dsp
