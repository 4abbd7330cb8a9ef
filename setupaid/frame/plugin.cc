#include "setupaid/frame/plugin.h"

#include <dlfcn.h>

#include <memory>
#include <utility>

#include "platform/net/curl.h"

namespace setupaid {
namespace {

std::unique_ptr<Plugin>& Instance() {
  // First, so that the TLS library tidies up at exit only after the workers were joined.
  curl::Initialize();
  static std::unique_ptr<Plugin> plugin;
  return plugin;
}

int UnloadCallback(int message) {
  if (message == kUnloadMessage) Instance().reset();
  return 0;
}

void* OwnModuleHandle() {
  Dl_info info;
  void* handle = nullptr;
  dladdr1(reinterpret_cast<void*>(&UnloadCallback), &info, &handle, RTLD_DL_LINKMAP);
  return handle;
}

}  // namespace

Plugin& Plugin::Enter() {
  std::unique_ptr<Plugin>& plugin = Instance();
  if (!plugin) plugin = std::make_unique<Plugin>();
  plugin->programs.CollectEnded();
  return *plugin;
}

void Plugin::Initialize(int string_size, StackEntry** stack_top, const ExtraParameters* extra) {
  if (std::exchange(initialized, true)) return;
  stack = InstallerStack(stack_top, string_size);
  if (extra && extra->register_callback) {
    extra->register_callback(OwnModuleHandle(), &UnloadCallback);
  }
}

}  // namespace setupaid
