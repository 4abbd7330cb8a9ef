// Turns one-bit audio into PCM by low-pass filters that lower the rate in
// steps.
//
// One thread uses a converter. It remembers the past of the sound from one
// call to the next, and nothing resets it but init.
#pragma once

#include <cstdint>
#include <vector>

#include "playcore/formats/dsd/pcm/dsd_decimators.h"

namespace playcore {

class dsdpcm_converter_i {
 public:
  static constexpr int kMaxChannels = 6;

  // DSD at 2,822,400 Hz or 2, 4 or 8 times that; PCM at 44,100 Hz or 2, 4 or 8
  // times that. Returns 0, -1 for another DSD rate, -2 for another PCM rate
  // and -3 for a number of channels other than 1 to 6.
  int init(int channels, int dsd_rate, int pcm_rate);

  // How many samples the sound comes late, less 1.
  float delay() const { return delay_; }
  // True once anything has been converted since init.
  bool started() const { return started_; }

  // Reads `bytes` bytes, one of each channel in turn, the oldest bit highest,
  // and writes samples of all channels in turn. Returns how many. Bytes that
  // don't fill up a sample are dropped.
  int convert(const uint8_t* dsd, float* pcm, int bytes);
  int convert(const uint8_t* dsd, int32_t* pcm, int bytes);

  // Returns the factor that stands for this many decibels above the converter's
  // own level.
  int set_gain(float decibels);

 private:
  struct Channel {
    BitDecimator first;
    std::vector<HalfBandDecimator> others;
  };

  std::vector<Channel> channels_;
  int ratio_ = 0;
  float delay_ = 0;
  float base_gain_ = 0;
  int gain_ = 0;
  bool started_ = false;
  std::vector<double> samples_;
  std::vector<int32_t> integers_;
};

}  // namespace playcore
