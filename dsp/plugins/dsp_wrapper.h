// The chain that a DSPManager makes: runs every active plug-in over each block
// of sound. Hosts see only its IExternalDSPSet.
#pragma once

#include <cstdint>
#include <memory>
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
//
// A plug-in may wait for more frames than one block has, and answer 0 until then. When
// it goes off or is taken out, the chain gets back what waits and plays it first: no
// sound is lost, and what follows comes as much later. A plug-in that comes back is
// flushed before its first block, but for the tap.
class DSPWrapper : public zenmo::Implements<IExternalDSPSet> {
 public:
  // At the end of its group.
  void AddPlugin(DSPPlugin* plugin, PluginType type);
  // Replaces all that the group has.
  void UpdateOrder(const std::vector<scoped_refptr<DSPPlugin>>& plugins, PluginType type);
  // Replaces the whole chain with the effect libraries in and below a folder, all
  // in group 0, and returns them: neither loaded nor active yet.
  std::vector<scoped_refptr<DSPPlugin>> LoadFolder(const base::FilePath& folder);

  // Both answer true. A plug-in that fails is left out of the block; one that
  // takes integers ends the chain for it.
  bool Flush() override;
  bool Process(void* input, int input_size, void* output, int* output_size, int sample_rate,
               int channels, int bits_per_sample, int float_output) override;

 private:
  // A plug-in in its place.
  struct Link {
    scoped_refptr<DSPPlugin> plugin;
    bool runs = false;
    int waiting = 0;  // frames that it has taken and not given back
  };
  using Links = std::vector<std::shared_ptr<Link>>;
  struct Group {
    PluginType type;
    Links links;
  };
  struct Format {
    bool operator==(const Format&) const = default;
    int frame_size() const { return channels * bits / 8; }
    std::vector<uint8_t> Silence(int frames) const;

    int channels = 0, bits = 0, sample_rate = 0;
  };
  struct Block;

  Links& FindGroup(PluginType type);
  // Calls `visit` with the links in their order until it answers false.
  template <class Visit>
  void ForEachLink(Visit visit);

  // Drops all that waits.
  void Forget();

  // Lets the plug-in work on the block if it is active. False when the rest of the chain
  // must not see this block.
  bool Run(Link& link, Block& block);
  // The same in any case.
  bool Work(Link& link, Block& block);
  bool WorkOnIntegers(Link& link, Block& block);
  void WorkOnFloats(Link& link, Block& block);
  void ToFloats(Block& block);
  int Call(Link& link, const Block& block, void* samples, int frames);

  void PlayOutWhatIsOff();
  // Silence brings out what waits, and the plug-ins behind this one work on it.
  void PlayOut(const std::shared_ptr<Link>& link);
  // What is left over comes first, and the block's own sound after it.
  void QueueBehindLeftover(Block& block, int frames);

  base::Lock lock_;
  std::vector<Group> groups_{{0, {}}, {1, {}}, {2, {}}};
  std::vector<float> scratch_;  // grows with the blocks
  Format format_;               // of the last block
  std::vector<uint8_t> leftover_;
};
