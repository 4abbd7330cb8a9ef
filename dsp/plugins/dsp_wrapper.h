// The chain that a DSPManager makes: runs every active plug-in over each block
// of sound. Hosts see only its IExternalDSPSet.
#pragma once

#include <cstdint>
#include <vector>

#include "common/unknown.h"
#include "dsp/include/dsp_manager.h"
#include "dsp/include/dsp_plugin.h"
#include "dsp/include/external_dsp_set.h"
#include "platform/base/file_path.h"
#include "platform/base/lock.h"

// Any thread may change the chain while the player's audio thread is in Process
// or Flush: a block always meets one list of plug-ins. The plug-ins run inside
// the chain's lock and take their own there.
class DSPWrapper : public zenmo::Implements<IExternalDSPSet> {
 public:
  // At the end of its group.
  void AddPlugin(DSPPlugin* plugin, PluginType type);
  // Replaces all that the group has.
  void UpdateOrder(std::vector<scoped_refptr<DSPPlugin>> plugins, PluginType type);
  // Replaces the whole chain with the effect libraries in and below a folder, all
  // in group 0, and returns them: neither loaded nor active yet.
  std::vector<scoped_refptr<DSPPlugin>> LoadFolder(const base::FilePath& folder);

  // Both answer true. A plug-in that fails is left out of the block; one that
  // takes integers ends the chain for it.
  bool Flush() override;
  bool Process(void* input, int input_size, void* output, int* output_size, int sample_rate,
               int channels, int bits_per_sample, int float_output) override;

 private:
  struct Group {
    PluginType type;
    std::vector<scoped_refptr<DSPPlugin>> plugins;
  };
  struct Block;

  std::vector<scoped_refptr<DSPPlugin>>& FindGroup(PluginType type);
  // Calls `visit` with the plug-ins in their order until it answers false.
  template <class Visit>
  void ForEachPlugin(Visit visit);

  bool Run(DSPPlugin& plugin, Block& block);
  bool RunInteger(DSPPlugin& plugin, Block& block);
  void RunFloat(DSPPlugin& plugin, Block& block);
  void ToFloats(Block& block);

  base::Lock lock_;
  std::vector<Group> groups_{{0, {}}, {1, {}}, {2, {}}};
  std::vector<float> scratch_;  // grows with the blocks
};
