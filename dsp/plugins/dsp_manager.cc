/*
 * Makes the chain of plug-ins when it is first asked for or first added to, and hands changes of
 * the list on to it.
 */
#include "dsp/include/dsp_manager.h"

#include "dsp/plugins/dsp_wrapper.h"

DSPManager::DSPManager() = default;
DSPManager::DSPManager(const DSPManager&) = default;
DSPManager::~DSPManager() = default;
DSPManager& DSPManager::operator=(const DSPManager&) = default;

IExternalDSPSet* DSPManager::InitDspManager() {
  if (!chain_) chain_ = zenmo::Make<DSPWrapper>();
  return chain_.get();
}

void DSPManager::AddPlugin(DSPPlugin* plugin, PluginType type) {
  InitDspManager();
  chain_->AddPlugin(plugin, type);
}

bool DSPManager::UpdateOrder(const std::vector<scoped_refptr<DSPPlugin>>& plugins,
                             PluginType type) {
  // An order alone makes no chain: before the first InitDspManager or AddPlugin the list goes
  // nowhere.
  if (!chain_) return false;
  chain_->UpdateOrder(plugins, type);
  return true;
}
