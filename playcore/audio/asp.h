// One step of the audio manager's chain.
#pragma once

#include "platform/base/ref_counted.h"

namespace playcore {

// The audio thread processes; any thread may add and remove effects, so the
// last reference can go on either.
class ASP : public base::RefCountedThreadSafe<ASP> {
 public:
  // The chain's order, lowest first.
  enum Kind { kEqualizer = 2, kRecording = 3, kVolumeAmplifier = 9 };

  // Changes interleaved integer samples in place (24-bit ones take 3 bytes); a
  // smaller `*bytes` cuts the block. 0 or more for success.
  virtual int Process(void* data, int* bytes, int sample_rate, int channels,
                      int bits_per_sample) = 0;
  // What comes next doesn't belong to what came before.
  virtual void Reset() = 0;
  virtual Kind GetKind() const = 0;

 protected:
  friend class base::RefCountedThreadSafe<ASP>;
  virtual ~ASP() = default;
};

}  // namespace playcore
