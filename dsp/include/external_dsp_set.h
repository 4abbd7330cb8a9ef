// The processing object that a host hands to the player: every block of sound
// passes through it before it is heard.
//
// The player takes one. Who wants two, such as a DSPManager's equaliser and the reverb of an
// AudioPostProcessWrapper, hands it an object of his own that calls both in turn.
#pragma once

#include "platform/win32/unknown.h"

// Both operations run on the player's audio thread.
struct IExternalDSPSet : IUnknown {
  static constexpr IID kIid = GUID::Parse("5F0535F7-0C42-419C-9077-CAC2F7403F17");

  // The sound before and after this call don't belong together.
  virtual bool Flush() = 0;

  // Sizes are in bytes; `*output_size` is set, never read. With `float_output`
  // 1 the output holds 32-bit floats, with 0 samples as they came in. The input
  // buffer may be changed, and may be the output buffer.
  //
  // False when it can't work on such sound. The player then goes on with what is in the
  // buffer: an object that refuses leaves it alone.
  virtual bool Process(void* input, int input_size, void* output, int* output_size, int sample_rate,
                       int channels, int bits_per_sample, int float_output) = 0;

 protected:
  ~IExternalDSPSet() = default;
};
