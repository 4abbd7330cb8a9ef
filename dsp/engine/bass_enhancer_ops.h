// The bass enhancer as its callers reach it: a table of functions, each of
// which takes the table itself.
//
// Until Init succeeds the settings do nothing and audio passes unchanged. One
// thread at a time; the owner sees to that.
#pragma once

namespace dsp {

class BassEnhancer;

struct BassEnhancerOps {
  // Starts afresh with the defaults. 0 when there is no memory.
  int (*Init)(BassEnhancerOps* self);
  // 0, and nothing changes, unless it is stereo of at least 44100 Hz.
  int (*Configure)(BassEnhancerOps* self, int rate, int channels);
  void (*Enable)(BassEnhancerOps* self, int on);
  void (*SetMode)(BassEnhancerOps* self, int mode);
  void (*SetLevel)(BassEnhancerOps* self, float level);
  // 0, 1 or 2: 55, 66 or 78 Hz.
  void (*SetCentreFrequency)(BassEnhancerOps* self, int index);
  void (*SetToneCurve)(BassEnhancerOps* self, int on);
  // Interleaved stereo in place. Answers `frames`, or 0 while too few are ready.
  int (*Process)(BassEnhancerOps* self, float* samples, int frames);
  // Frees the instance and the table.
  void (*Destroy)(BassEnhancerOps* self);

  BassEnhancer* instance;
};

// Null when there is no memory.
BassEnhancerOps* CreateBassEnhancer();

}  // namespace dsp
