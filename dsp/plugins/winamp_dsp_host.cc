#include "dsp/plugins/winamp_dsp_host.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "dsp/plugins/outside_call.h"
#include "platform/base/encodings.h"
#include "platform/base/strings.h"

namespace dsp {
namespace {

constexpr int kTextCodePage = 936;

std::wstring ReadName(std::string_view description) {
  constexpr std::string_view kMaker = "nullsoft";
  if (base::EqualsIgnoreCase(description.substr(0, kMaker.size()), kMaker)) {
    description.remove_prefix(std::min(kMaker.size() + 1, description.size()));
  }
  return base::SysMultiByteToWide(description, kTextCodePage);
}

}  // namespace

WinampDSPHost::~WinampDSPHost() { WinampDSPHost::unLoad(); }

bool WinampDSPHost::load() {
  base::AutoLock hold(lock_);
  if (!modules_.empty()) return true;
  auto library = std::make_shared<base::ScopedNativeLibrary>(base::FilePath(path_));
  auto* get_header = library->Get<WinampDSPGetHeader>("winampDSPGetHeader2");
  if (!get_header) return false;
  std::vector<std::shared_ptr<WinampDSPModuleWrapper>> modules;
  const bool answered = CallOutside([&] {
    const WinampDSPHeader* header = get_header();
    if (!header) return;
    if (name_.empty() && header->description) name_ = ReadName(header->description);
    while (WinampDSPModule* module = header->getModule(static_cast<int>(modules.size()))) {
      modules.push_back(std::make_shared<WinampDSPModuleWrapper>(library, module));
    }
  });
  if (!answered || modules.empty()) return false;
  modules_ = std::move(modules);
  return true;
}

bool WinampDSPHost::unLoad() {
  base::AutoLock hold(lock_);
  modules_.clear();
  return true;
}

std::shared_ptr<WinampDSPModuleWrapper> WinampDSPHost::FirstModule() {
  base::AutoLock hold(lock_);
  return load() ? modules_.front() : nullptr;
}

bool WinampDSPHost::Enable(bool active) {
  if (!active) {
    unLoad();
    return DSPPlugin::Enable(false);
  }
  base::AutoLock hold(lock_);
  const auto module = FirstModule();
  if (!module || !module->Initialise()) return false;
  at_exit_.OnStarted();
  return DSPPlugin::Enable(true);
}

// Not under the lock: sound goes on while the window is open.
bool WinampDSPHost::Config(HWND parent) {
  if (!IsActive()) return false;
  const auto module = FirstModule();
  return module && module->Configure(parent);
}

const wchar_t* WinampDSPHost::GetName() {
  base::AutoLock hold(lock_);
  return name_.c_str();
}

int WinampDSPHost::process(void* data, int channels, int frames, int bits_per_sample,
                           int sample_rate) {
  base::AutoLock hold(lock_);
  if (!IsActive()) return frames;
  const int frame_size = bits_per_sample / 8 * channels;
  const size_t size = static_cast<size_t>(frames) * frame_size;
  if (at_exit_.has_unloaded()) std::memset(data, bits_per_sample == 8 ? 0x80 : 0, size);
  // A module may make two frames of one.
  if (work_.size() < 2 * size) work_.resize(2 * size);
  std::memcpy(work_.data(), data, size);
  for (const auto& module : modules_) {
    if (!module->is_initialised()) continue;
    const int result =
        module->ModifySamples(work_.data(), frames, bits_per_sample, channels, sample_rate);
    if (result < 0) return -1;
    frames = std::min(result, frames);
  }
  std::memcpy(data, work_.data(), frames * frame_size);
  return frames;
}

}  // namespace dsp
