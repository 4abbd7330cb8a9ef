// A graphic equaliser of 31 band filters, a third of an octave apart, for
// stereo samples in fixed point. The weighted sum of all bands is the result.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace playcore {

// One thread processes and sets the rate; gains may come from another one.
class EqualizerBank {
 public:
  static constexpr int kBands = 31;

  // For 44,100 Hz, with every band at unity gain.
  EqualizerBank();

  // A new rate begins with a clear history. The bands are not made for rates
  // below 44,100 Hz: the filters stay as they are.
  void SetRate(int rate);
  void SetGain(int band, double linear_gain);
  // In place. What leaves 32 bits is clipped.
  void Process(int32_t* stereo, int frames);

 private:
  static constexpr int kBlockFrames = 512;

  // y = alpha (x - x'') + gamma y' - beta y''; all zero is a silent band.
  struct Filter {
    int32_t beta = 0;
    int32_t alpha = 0;
    int32_t gamma = 0;
  };
  // What a filter gave for one channel.
  struct Outputs {
    int64_t last = 0;
    int64_t before_last = 0;
  };
  using StereoOutputs = std::array<Outputs, 2>;

  static Filter DesignFilter(double frequency, int rate);
  void ProcessBlock(int32_t* stereo, int frames);
  static void AddBand(const Filter& filter, int32_t gain, const int32_t* input_change, int frames,
                      StereoOutputs* outputs, int64_t* sum);

  int rate_ = 0;
  std::array<Filter, kBands> filters_;
  std::array<StereoOutputs, kBands> outputs_;
  int32_t inputs_[4] = {};  // the last two frames
  std::array<std::atomic<int32_t>, kBands> gains_;
};

}  // namespace playcore
