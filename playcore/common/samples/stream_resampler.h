// Changes the sample rate of one stream, block by block.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "playcore/common/growing_buffer.h"

struct SRC_STATE_tag;

namespace playcore {

// One thread uses it. Counts are frames. The last 50 or so of the input stay in the
// filter until more comes.
class StreamResampler {
 public:
  explicit StreamResampler(int channels);

  int channels() const { return channels_; }

  // Other rates than before reset it. False for a rate below 1.
  bool SetRates(int input_rate, int output_rate);
  // Forgets all input so far.
  void Reset();

  // Room for all that can come out when so many frames go in next. 0 when Process
  // can't work with the rates.
  int OutputCapacity(int input_frames) const;

  // Input for whose output there is no room waits for the next call. `out_frames`
  // may be null. False without rates, and when one is over 256 times the other.
  bool Process(const float* in, int frames, float* out, int out_capacity, int* out_frames);
  // Here `in` and `out` may be the same memory.
  bool ProcessInt16(const int16_t* in, int frames, int16_t* out, int out_capacity, int* out_frames);

 private:
  struct DeleteConverter {
    void operator()(SRC_STATE_tag* converter) const;
  };

  bool IsReady() const;
  double Ratio() const { return static_cast<double>(output_rate_) / input_rate_; }

  const std::unique_ptr<SRC_STATE_tag, DeleteConverter> converter_;  // null for bad channels
  const int channels_;
  int input_rate_ = 0;
  int output_rate_ = 0;
  int64_t frames_in_ = 0;  // both since the last reset
  int64_t frames_out_ = 0;
  std::vector<float> unread_;
  GrowingBuffer<float> input_;
  GrowingBuffer<float> output_;
};

}  // namespace playcore
