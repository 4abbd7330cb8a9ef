// Gathers effect plug-ins behind the one processing object that a host hands to
// the player:
//
//   DSPManager manager;
//   manager.AddPlugin(plugin, 0);
//   config->SetExternalDSPSet(manager.InitDspManager());
#pragma once

#include <cstdint>
#include <vector>

#include "dsp/include/dsp_plugin.h"
#include "dsp/include/external_dsp_set.h"
#include "platform/base/ref_counted.h"

class DSPWrapper;

// The number of a group. Plug-ins run group after group: 0, 1, 2, and then any
// other number in the order of first use.
using PluginType = int32_t;

// One thread at a time; the player may process sound meanwhile. Copies share one
// chain. The chain never loads, unloads or enables a plug-in.
class __attribute__((visibility("default"))) DSPManager {
 public:
  DSPManager();
  DSPManager(const DSPManager& other);
  DSPManager& operator=(const DSPManager& other);
  ~DSPManager();

  // Always the same object, which lives as long as the manager and whoever else
  // takes a reference.
  IExternalDSPSet* InitDspManager();

  // At the end of its group.
  void AddPlugin(DSPPlugin* plugin, PluginType type);
  // Replaces all that the group has. False before there is a chain.
  bool UpdateOrder(const std::vector<scoped_refptr<DSPPlugin>>& plugins, PluginType type);

 private:
  scoped_refptr<DSPWrapper> chain_;
};
