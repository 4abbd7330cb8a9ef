#include "dsp/plugins/dsp_wrapper.h"

#include <algorithm>
#include <cstring>

#include "dsp/plugins/sample_converters.h"
#include "dsp/plugins/vst_plugin_host.h"
#include "dsp/plugins/winamp_dsp_host.h"
#include "platform/base/files.h"

namespace {

// Plug-ins that take integers get no more frames at once.
constexpr int kPieceFrames = 4096;

bool IsPcm(int channels, int bits) {
  return channels > 0 && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
}

}  // namespace

// A block on its way: integers in the player's buffer, or floats in the working
// area once a plug-in has asked for them.
struct DSPWrapper::Block {
  int samples() const { return frames * channels; }
  int frame_size() const { return channels * bits / 8; }

  void ToIntegers() {
    if (is_float) dsp::ConvertFromFloat(floats, integers, bits, samples());
    is_float = false;
  }

  uint8_t* integers;
  float* floats;  // null until there is a working area
  int frames;
  int channels, bits, sample_rate;
  bool is_float = false;
};

std::vector<scoped_refptr<DSPPlugin>>& DSPWrapper::FindGroup(PluginType type) {
  for (Group& group : groups_) {
    if (group.type == type) return group.plugins;
  }
  return groups_.emplace_back(Group{type, {}}).plugins;
}

void DSPWrapper::AddPlugin(DSPPlugin* plugin, PluginType type) {
  base::AutoLock hold(lock_);
  FindGroup(type).emplace_back(plugin);
}

// What the group had goes with `plugins`, after the lock: a plug-in may take its
// time to unload.
void DSPWrapper::UpdateOrder(std::vector<scoped_refptr<DSPPlugin>> plugins, PluginType type) {
  base::AutoLock hold(lock_);
  FindGroup(type).swap(plugins);
}

std::vector<scoped_refptr<DSPPlugin>> DSPWrapper::LoadFolder(const base::FilePath& folder) {
  {
    base::AutoLock hold(lock_);
    groups_.clear();
  }
  Flush();
  std::vector<scoped_refptr<DSPPlugin>> found;
  base::FileEnumerator files(folder, true, base::FileEnumerator::FILES, L"*.so");
  for (base::FilePath file = files.Next(); !file.empty(); file = files.Next()) {
    scoped_refptr<DSPPlugin> plugin(new dsp::WinampDSPHost(file.value()));
    if (!plugin->load()) {
      plugin = new dsp::VSTPluginHost(file.value());
      if (!plugin->load()) continue;
    }
    plugin->unLoad();
    found.push_back(std::move(plugin));
  }
  UpdateOrder(found, 0);
  return found;
}

// A plug-in may change the chain while it runs.
template <class Visit>
void DSPWrapper::ForEachPlugin(Visit visit) {
  for (size_t group = 0; group < groups_.size(); ++group) {
    for (size_t i = 0; i < groups_[group].plugins.size(); ++i) {
      const scoped_refptr<DSPPlugin> plugin = groups_[group].plugins[i];
      if (plugin && !visit(*plugin)) return;
    }
  }
}

bool DSPWrapper::Flush() {
  base::AutoLock hold(lock_);
  scratch_ = decltype(scratch_)();
  ForEachPlugin([](DSPPlugin& plugin) {
    plugin.flush();
    return true;
  });
  return true;
}

bool DSPWrapper::Process(void* input, int input_size, void* output, int* output_size,
                         int sample_rate, int channels, int bits_per_sample, int float_output) {
  if (!IsPcm(channels, bits_per_sample)) {
    if (output != input) std::memcpy(output, input, input_size);
    *output_size = input_size;
    return true;
  }
  base::AutoLock hold(lock_);
  Block block{.integers = static_cast<uint8_t*>(input),
              .floats = float_output == 1 ? static_cast<float*>(output) : nullptr,
              .frames = input_size / (bits_per_sample / 8) / channels,
              .channels = channels,
              .bits = bits_per_sample,
              .sample_rate = sample_rate};
  ForEachPlugin([&](DSPPlugin& plugin) { return Run(plugin, block); });

  if (float_output != 0) {
    *output_size = block.samples() * 4;
    if (!block.is_float) {
      dsp::ConvertToFloat(input, block.bits, static_cast<float*>(output), block.samples());
    } else if (output != block.floats) {
      std::memcpy(output, block.floats, *output_size);
    }
  } else {
    *output_size = block.frames * block.frame_size();
    if (block.is_float) {
      dsp::ConvertFromFloat(block.floats, output, block.bits, block.samples());
    } else if (output != input) {
      std::memcpy(output, input, *output_size);
    }
  }
  return true;
}

// False when the rest of the chain must not see this block.
bool DSPWrapper::Run(DSPPlugin& plugin, Block& block) try {
  if (!plugin.IsActive()) return true;
  const ZDSPType type = plugin.GetDspType();
  if (type == kDspInteger) return RunInteger(plugin, block);
  if (type == kDspFloat) RunFloat(plugin, block);
  return true;
} catch (...) {
  return true;
}

bool DSPWrapper::RunInteger(DSPPlugin& plugin, Block& block) {
  block.ToIntegers();
  int written = 0;
  for (int start = 0; start < block.frames; start += kPieceFrames) {
    const int frames = std::min(kPieceFrames, block.frames - start);
    uint8_t* const piece = block.integers + start * block.frame_size();
    const int result = plugin.process(piece, block.channels, frames, block.bits, block.sample_rate);
    if (result < 0) return false;
    const int kept = std::min(result, frames);
    if (written < start) {
      std::memmove(block.integers + written * block.frame_size(), piece, kept * block.frame_size());
    }
    written += kept;
  }
  block.frames = written;
  return true;
}

void DSPWrapper::RunFloat(DSPPlugin& plugin, Block& block) {
  ToFloats(block);
  const int result =
      plugin.process(block.floats, block.channels, block.frames, block.bits, block.sample_rate);
  if (result >= 0) block.frames = std::min(result, block.frames);
}

void DSPWrapper::ToFloats(Block& block) {
  if (block.is_float) return;
  if (!block.floats) {
    const size_t samples = block.samples();
    if (scratch_.size() < samples) scratch_ = std::vector<float>(samples);
    block.floats = scratch_.data();
  }
  dsp::ConvertToFloat(block.integers, block.bits, block.floats, block.samples());
  block.is_float = true;
}
