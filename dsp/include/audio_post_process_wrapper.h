// Loudness and reverb with numbered presets, for a host that hands them to the
// player as its processing object.
#pragma once

#include "dsp/include/external_dsp_set.h"
#include "platform/base/ref_counted.h"

// Takes 16-bit stereo of at least 22050 Hz. Refuses other sample forms; other
// rates and channel counts pass unchanged. Copies share one processing object.
class __attribute__((visibility("default"))) AudioPostProcessWrapper {
 public:
  // Begins with preset 0, more quietly than LoadPreset sets it.
  AudioPostProcessWrapper();
  AudioPostProcessWrapper(const AudioPostProcessWrapper&) = default;
  AudioPostProcessWrapper& operator=(const AudioPostProcessWrapper& other);
  ~AudioPostProcessWrapper();

  // 0 to 112 are the reverb presets of OpenAL's AL/efx-presets.h in its order, from "Generic"
  // on; -1 is no reverb. Any thread, also while the object processes.
  void LoadPreset(int preset);

  // False for a null pointer, else the object with a reference for the caller.
  bool GetExternalDSPSet(IExternalDSPSet** set);

 private:
  scoped_refptr<IExternalDSPSet> set_;
};
