// Gathers effect plug-ins behind the one processing object that a host hands to
// the player:
//
//   DSPManager manager;
//   manager.AddPlugin(plugin, 0);
//   config->SetExternalDSPSet(manager.InitDspManager());
#pragma once

#include <vector>

#include "dsp/include/dsp_wrapper.h"
#include "platform/base/ref_counted.h"

// One thread at a time; the player may process sound meanwhile. Copies share one
// chain. The chain never loads, unloads or enables a plug-in.
class __attribute__((visibility("default"))) DSPManager {
 public:
  DSPManager();
  DSPManager(const DSPManager&) = default;
  DSPManager& operator=(const DSPManager& other);
  ~DSPManager();

  // Always the same object, which lives as long as the manager and whoever else
  // takes a reference.
  IExternalDSPSet* InitDspManager();

  // At the end of its group.
  void AddPlugin(DSPPlugin* plugin, DSPWrapper::PluginType type);
  // Replaces all that the group has. False before there is a chain.
  bool UpdateOrder(const std::vector<scoped_refptr<DSPPlugin>>& plugins,
                   DSPWrapper::PluginType type);

 private:
  scoped_refptr<DSPWrapper> chain_;
};
