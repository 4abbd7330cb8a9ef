// Places a stereo signal in a listening room: each channel reaches both ears,
// through an impulse response of its own.
//
// Works in blocks of 4096 frames. One thread at a time.
#pragma once

#include <memory>

namespace dsp {

class Virtualizer {
 public:
  Virtualizer();
  ~Virtualizer();

  // Takes stereo at the rates of the 44100 and 48000 families up to four times
  // as high, and type 1 (a small room) or 2 (a larger one). Builds the room
  // anew when one of them changes, and else only resets. After a false audio
  // passes unchanged.
  bool Setup(int rate, int channels, int type);

  void Reset();

  // In place. The number of frames written: `frames`, or 0 while too few are
  // ready, and then the samples stay as they are.
  int Process(float* samples, int frames);

 private:
  struct Kernel;

  std::unique_ptr<Kernel> kernel_;  // null until a Setup succeeds
};

}  // namespace dsp
