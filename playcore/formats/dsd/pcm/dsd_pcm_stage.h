// A track's converter from one-bit audio to PCM, and the cure for its clicks.
//
// The filters begin and end in the silence between the one-bit samples, which
// a track rarely does: its first and last samples carry the filters' answer to
// that step. Its shape is known from a step of full scale; how much of it
// there is, is measured in the sound.
//
// One thread uses a stage.
#pragma once

#include <vector>

#include "playcore/formats/dsd/pcm/dsdpcm_converter.h"

namespace playcore {

class DsdPcmStage {
 public:
  // Starts a new track. Returns what dsdpcm_converter_i::init returns; the stage
  // is of use after a 0 only.
  int Init(int channels, int dsd_rate, int pcm_rate);

  dsdpcm_converter_i& converter() { return converter_; }

  enum Mode {
    kStart,  // the first converted frame of a track
    kEnd,    // the frame of silence that was converted after its last
  };
  // Takes the click out of `pcm`, which holds `frames` samples of each channel
  // in turn. Does nothing when that is less than twice the converter's delay.
  void Declick(float* pcm, int frames, Mode mode);

 private:
  float FitGain(const float* pcm, int channel, Mode mode) const;

  int channels_ = 0;
  dsdpcm_converter_i converter_;
  // One channel's way from silence to full scale, and back.
  std::vector<float> step_response_;
  std::vector<float> silence_response_;
};

}  // namespace playcore
