// The way of the voice from the microphone engine to a recorder.
#pragma once

#include <cstdint>

namespace playcore {

class IRecordCallback {
 public:
  virtual ~IRecordCallback() = default;

  // On the capture thread. 0 when the block is accepted, -1 when it is refused.
  virtual int RecordData(const void* samples, int frames, int bytes_per_sample, int channels,
                         int sample_rate, int64_t time) = 0;
};

}  // namespace playcore
