/*
 * Picks the class behind a DSPPlugin, counts the references to it and answers for whatever a
 * plug-in doesn't override. Both factories keep the new object in a scoped_refptr until it has
 * loaded, so a failure frees it; Detach then hands that one reference to the caller, who gives it
 * back with Release.
 */
#include "dsp/include/dsp_plugin.h"

#include "dsp/plugins/audio_effect_plugin.h"
#include "dsp/plugins/vst_plugin_host.h"
#include "dsp/plugins/winamp_dsp_host.h"
#include "platform/base/ref_counted.h"

bool DSPPlugin::CreatePlugin(const wchar_t* path, bool keep_loaded, DSPPlugin** plugin) {
  if (!path || !plugin) return false;
  scoped_refptr<DSPPlugin> effect(new dsp::VSTPluginHost(path));
  if (!effect->load()) {
    // The assignment drops the first host, and its last reference with it, before the second one
    // loads.
    effect = new dsp::WinampDSPHost(path);
    if (!effect->load()) return false;
  }
  // Loading was the test of the file. The caller gets a host that needs another load before it can
  // work.
  if (!keep_loaded) effect->unLoad();
  *plugin = effect.Detach();
  return true;
}

bool DSPPlugin::CreateAudioEffect(uint32_t effects, const wchar_t* impulse_response,
                                  DSPPlugin** plugin) {
  scoped_refptr<DSPPlugin> effect(
      new dsp::AudioEffectPlugin(effects, impulse_response ? impulse_response : L""));
  if (!effect->load()) return false;
  *plugin = effect.Detach();
  return true;
}

DSPPlugin::DSPPlugin() = default;
DSPPlugin::~DSPPlugin() = default;

// The reference count isn't copied: it tells who holds the other object.
DSPPlugin::DSPPlugin(const DSPPlugin& other) : active_(other.active_.load()) {}

DSPPlugin& DSPPlugin::operator=(const DSPPlugin& other) {
  active_ = other.active_.load();
  return *this;
}

void DSPPlugin::AddRef() const { references_.fetch_add(1, std::memory_order_relaxed); }

bool DSPPlugin::Release() const {
  // fetch_sub answers the count from before, so 1 means that this was the last reference. Acquire
  // and release let the deleting thread see what the others wrote before they let go.
  if (references_.fetch_sub(1, std::memory_order_acq_rel) != 1) return false;
  delete this;
  return true;
}

int DSPPlugin::GetRefCount() const { return references_.load(std::memory_order_relaxed); }

bool DSPPlugin::Load() { return load(); }
bool DSPPlugin::UnLoad() { return unLoad(); }
bool DSPPlugin::DestroyConfigWindow() { return true; }
bool DSPPlugin::IsActive() { return active_; }
bool DSPPlugin::Enable(bool active) {
  active_ = active;
  return true;
}
// With this answer DSPWrapper passes integers, in pieces: 10000 frames come as 4096, 4096 and
// 1808.
ZDSPType DSPPlugin::GetDspType() const { return kDspInteger; }
bool DSPPlugin::GetPersistenceData(void*, int*) { return false; }
bool DSPPlugin::SetPersistenceData(const void*, int) { return false; }
bool DSPPlugin::GetAllPrograms(std::vector<std::wstring>*) { return false; }
bool DSPPlugin::GetProgram(int*) { return false; }
bool DSPPlugin::SetProgram(int) { return false; }
bool DSPPlugin::AddProgram(const std::wstring&, const std::vector<uint8_t>&) { return false; }
bool DSPPlugin::GetSize(SIZE*) { return false; }
void DSPPlugin::Idle() {}
void DSPPlugin::flush() {}
