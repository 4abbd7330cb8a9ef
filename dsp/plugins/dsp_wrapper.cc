#include "dsp/plugins/dsp_wrapper.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "dsp/include/pcm_buffer_plugin.h"
#include "dsp/plugins/outside_call.h"
#include "dsp/plugins/sample_converters.h"
#include "dsp/plugins/vst_plugin_host.h"
#include "dsp/plugins/winamp_dsp_host.h"
#include "platform/base/files.h"

namespace {

// Plug-ins that take integers get no more frames at once.
constexpr int kPieceFrames = 4096;
// Pieces of silence that bring out what waits in a plug-in, however it works.
constexpr int kMostSilentPieces = 16;

bool IsPcm(int channels, int bits) {
  return channels > 0 && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
}

}  // namespace

// A block on its way: integers in the player's buffer, or floats in the working
// area once a plug-in has asked for them.
struct DSPWrapper::Block {
  int samples() const { return frames * format.channels; }
  int size() const { return frames * format.frame_size(); }

  void ToIntegers() {
    if (is_float) dsp::ConvertFromFloat(floats, integers, format.bits, samples());
    is_float = false;
  }

  Format format;
  uint8_t* integers;
  int frames;
  float* floats = nullptr;  // null until there is a working area
  bool is_float = false;
};

std::vector<uint8_t> DSPWrapper::Format::Silence(int frames) const {
  return std::vector<uint8_t>(int64_t{frames} * frame_size(), bits == 8 ? 128 : 0);
}

// ---- The list

DSPWrapper::Links& DSPWrapper::FindGroup(PluginType type) {
  for (Group& group : groups_) {
    if (group.type == type) return group.links;
  }
  return groups_.emplace_back(Group{type, {}}).links;
}

void DSPWrapper::AddPlugin(DSPPlugin* plugin, PluginType type) {
  base::AutoLock hold(lock_);
  FindGroup(type).push_back(std::make_shared<Link>(plugin));
}

void DSPWrapper::UpdateOrder(const std::vector<scoped_refptr<DSPPlugin>>& plugins,
                             PluginType type) {
  Links before;  // goes after the lock: a plug-in may take its time to unload
  base::AutoLock hold(lock_);
  PlayOutWhatIsOff();  // what the others have would overtake it
  before = FindGroup(type);
  Links links;
  for (const scoped_refptr<DSPPlugin>& plugin : plugins) {
    const auto same = std::ranges::find(before, plugin, &Link::plugin);
    links.push_back(same != before.end() ? *same : std::make_shared<Link>(plugin));
  }
  // The last one first: what it has is older. What the others have doesn't pass it any more.
  for (size_t i = before.size(); i-- > 0;) {
    const auto place = std::ranges::find(links, before[i]), end = links.end();
    // New sound would overtake what one before it has, and now comes after it.
    const auto first = before.begin();
    const bool overtakes = std::find_first_of(place, end, first, first + i) != end;
    if (place != end && !overtakes) continue;
    PlayOut(before[i]);
    std::erase(FindGroup(type), before[i]);
  }
  FindGroup(type) = std::move(links);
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
void DSPWrapper::ForEachLink(Visit visit) {
  for (size_t group = 0; group < groups_.size(); ++group) {
    for (size_t i = 0; i < groups_[group].links.size(); ++i) {
      const std::shared_ptr<Link> link = groups_[group].links[i];
      if (link->plugin && !visit(link)) return;
    }
  }
}

// ---- The sound

bool DSPWrapper::Flush() {
  base::AutoLock hold(lock_);
  scratch_ = decltype(scratch_)();
  Forget();
  ForEachLink([](const std::shared_ptr<Link>& link) {
    dsp::CallOutside([&] { link->plugin->flush(); });
    return true;
  });
  return true;
}

void DSPWrapper::Forget() {
  leftover_.clear();
  ForEachLink([](const std::shared_ptr<Link>& link) {
    link->waiting = 0;
    return true;
  });
}

bool DSPWrapper::Process(void* input, int input_size, void* output, int* output_size,
                         int sample_rate, int channels, int bits_per_sample, int float_output) {
  if (!IsPcm(channels, bits_per_sample)) {
    if (output != input) std::memcpy(output, input, input_size);
    *output_size = input_size;
    return true;
  }
  base::AutoLock hold(lock_);
  const Format format{.channels = channels, .bits = bits_per_sample, .sample_rate = sample_rate};
  if (format != format_) Forget();
  format_ = format;
  PlayOutWhatIsOff();

  const int frames = input_size / format.frame_size();
  Block block{.format = format,
              .integers = static_cast<uint8_t*>(input),
              .frames = frames,
              .floats = float_output == 1 ? static_cast<float*>(output) : nullptr};
  ForEachLink([&](const std::shared_ptr<Link>& link) { return Run(*link, block); });
  if (!leftover_.empty()) QueueBehindLeftover(block, frames);

  if (float_output != 0) {
    *output_size = block.samples() * 4;
    if (!block.is_float) {
      dsp::ConvertToFloat(input, format.bits, static_cast<float*>(output), block.samples());
    } else if (output != block.floats) {
      std::memcpy(output, block.floats, *output_size);
    }
  } else {
    *output_size = block.size();
    if (block.is_float) {
      dsp::ConvertFromFloat(block.floats, output, format.bits, block.samples());
    } else if (output != input) {
      std::memcpy(output, input, *output_size);
    }
  }
  return true;
}

bool DSPWrapper::Run(Link& link, Block& block) {
  if (!link.plugin->IsActive()) {
    link.runs = false;
    return true;
  }
  // The tap plays nothing back, and its host takes a flush for a seek.
  if (!std::exchange(link.runs, true) && !dynamic_cast<PCMBufferPlugin*>(link.plugin.get())) {
    dsp::CallOutside([&] { link.plugin->flush(); });
  }
  return Work(link, block);
}

bool DSPWrapper::Work(Link& link, Block& block) try {
  const ZDSPType type = link.plugin->GetDspType();
  if (type == kDspInteger) return WorkOnIntegers(link, block);
  if (type == kDspFloat) WorkOnFloats(link, block);
  return true;
} catch (...) {
  return true;
}

bool DSPWrapper::WorkOnIntegers(Link& link, Block& block) {
  block.ToIntegers();
  const int frame_size = block.format.frame_size();
  int written = 0;
  for (int start = 0; start < block.frames; start += kPieceFrames) {
    uint8_t* const piece = block.integers + start * frame_size;
    const int kept = Call(link, block, piece, std::min(kPieceFrames, block.frames - start));
    if (kept < 0) return false;
    if (written < start) {
      std::memmove(block.integers + written * frame_size, piece, kept * frame_size);
    }
    written += kept;
  }
  block.frames = written;
  return true;
}

void DSPWrapper::WorkOnFloats(Link& link, Block& block) {
  if (block.frames == 0) return;  // one before waits for more
  ToFloats(block);
  const int kept = Call(link, block, block.floats, block.frames);
  if (kept >= 0) block.frames = kept;
}

int DSPWrapper::Call(Link& link, const Block& block, void* samples, int frames) {
  const int result = link.plugin->process(samples, block.format.channels, frames, block.format.bits,
                                          block.format.sample_rate);
  if (result == 0) link.waiting += frames;
  return std::min(result, frames);
}

void DSPWrapper::ToFloats(Block& block) {
  if (block.is_float) return;
  if (!block.floats) {
    const size_t samples = block.samples();
    if (scratch_.size() < samples) scratch_ = std::vector<float>(samples);
    block.floats = scratch_.data();
  }
  dsp::ConvertToFloat(block.integers, block.format.bits, block.floats, block.samples());
  block.is_float = true;
}

// ---- What waits in plug-ins that go

void DSPWrapper::PlayOutWhatIsOff() {
  for (std::shared_ptr<Link> last;; PlayOut(last)) {
    last = nullptr;
    ForEachLink([&](const std::shared_ptr<Link>& link) {
      if (link->waiting > 0 && !link->plugin->IsActive()) last = link;
      return true;
    });
    if (!last) return;
  }
}

void DSPWrapper::PlayOut(const std::shared_ptr<Link>& link) {
  const int waiting = std::exchange(link->waiting, 0);
  // What is more than a second doesn't wait: that plug-in makes the sound shorter.
  if (waiting == 0 || waiting > format_.sample_rate) return;
  const size_t size = int64_t{waiting} * format_.frame_size();
  // A plug-in that changes the chain while it works has its block in there.
  std::vector<float> in_use = std::exchange(scratch_, {});
  std::vector<uint8_t> sound;
  for (int i = 0; i < kMostSilentPieces && sound.size() < size; ++i) {
    std::vector<uint8_t> silence = format_.Silence(kPieceFrames);
    Block piece{.format = format_, .integers = silence.data(), .frames = kPieceFrames};
    Work(*link, piece);
    piece.ToIntegers();
    sound.insert(sound.end(), silence.begin(), silence.begin() + piece.size());
  }
  link->waiting = 0;  // the silence: the plug-in is flushed when it comes back
  link->runs = false;
  sound.resize(std::min(size, sound.size()));

  Block block{.format = format_,
              .integers = sound.data(),
              .frames = static_cast<int>(sound.size()) / format_.frame_size()};
  bool is_behind = false;
  ForEachLink([&](const std::shared_ptr<Link>& other) {
    if (is_behind) return Run(*other, block);
    is_behind = other == link;
    return true;
  });
  block.ToIntegers();
  leftover_.insert(leftover_.end(), sound.begin(), sound.begin() + block.size());
  scratch_ = std::move(in_use);
}

void DSPWrapper::QueueBehindLeftover(Block& block, int frames) {
  block.ToIntegers();
  leftover_.insert(leftover_.end(), block.integers, block.integers + block.size());
  block.frames = std::min<int>(frames, leftover_.size() / block.format.frame_size());
  std::copy_n(leftover_.begin(), block.size(), block.integers);
  leftover_.erase(leftover_.begin(), leftover_.begin() + block.size());
}
