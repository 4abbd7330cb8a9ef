/*
 * Owns one post-processing set, made along with the wrapper. Presets are applied to that set, and
 * callers get the same object to run their sound through.
 */
#include "dsp/include/audio_post_process_wrapper.h"

#include "dsp/plugins/post_process_dsp_set.h"

AudioPostProcessWrapper::AudioPostProcessWrapper() : set_(new dsp::PostProcessDSPSet) {}
AudioPostProcessWrapper::~AudioPostProcessWrapper() = default;
AudioPostProcessWrapper& AudioPostProcessWrapper::operator=(const AudioPostProcessWrapper&) =
    default;

void AudioPostProcessWrapper::LoadPreset(int preset) {
  static_cast<dsp::PostProcessDSPSet*>(set_.get())->LoadPreset(preset);
}

// The caller receives a reference of its own and must release it.
bool AudioPostProcessWrapper::GetExternalDSPSet(IExternalDSPSet** set) {
  if (!set) return false;
  *set = scoped_refptr(set_).Detach();
  return true;
}
