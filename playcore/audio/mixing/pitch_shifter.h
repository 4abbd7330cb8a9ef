// Changes the pitch of a stream and keeps its speed, with SoundTouch.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "platform/base/lock.h"
#include "playcore/common/growing_buffer.h"
#include "playcore/common/samples/pcm_format.h"

namespace soundtouch {
class SoundTouch;
}

namespace playcore {

// One thread calls Process and Drain; any thread may call the others.
class PitchShifter {
 public:
  PitchShifter();
  ~PitchShifter();

  // In hundredths of an octave, held within -100 to 100. From the next block on.
  void SetPitch(int pitch);

  // Takes `frames` and writes as many over them, or fewer: about 70 ms stay inside.
  // Answers how many. What SoundTouch can't take stays as it is: more than
  // 192,000 Hz or 15 channels, and widths other than 8, 16, 24 and 32 bits.
  int Process(void* data, int frames, const PcmFormat& format);
  // At the end of the stream: the frames that are still inside, valid until the next
  // call. With them as many have come out as went in.
  std::span<const uint8_t> Drain();
  // Drops them instead.
  void Clear();
  int held_frames();

 private:
  // Under the lock.
  void Configure(const PcmFormat& format);
  int Receive(void* data, int frames);

  base::Lock lock_;
  int pitch_ = 0;
  std::unique_ptr<soundtouch::SoundTouch> sound_touch_;  // made for the first block
  PcmFormat format_;
  int held_frames_ = 0;  // went in and haven't come out
  GrowingBuffer<float> floats_;
  GrowingBuffer<uint8_t> rest_;
};

}  // namespace playcore
