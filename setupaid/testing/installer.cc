#include "setupaid/testing/installer.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <utility>

#include "platform/base/encodings.h"

namespace test {
namespace {

using setupaid::StackEntry;

std::vector<void*> registered_modules;
setupaid::PluginCallback* registered_callback = nullptr;

int RegisterCallback(void* module, setupaid::PluginCallback* callback) {
  registered_modules.push_back(module);
  registered_callback = callback;
  return 0;
}

setupaid::ExtraParameters extra = {{}, &RegisterCallback};

}  // namespace

Installer::Installer(int string_size)
    : string_size_(string_size), library_(base::OwnModuleFolder().Append(L"setupaid.dll")) {
  registered_modules.clear();
  Call("k00");
}

Installer::~Installer() { Unload(); }

Texts Installer::Call(const char* name, const Texts& arguments) {
  auto* const function = library_.Get<setupaid::SetupAidExport>(name);
  if (!function) throw std::runtime_error(std::string("setupaid.so has no ") + name);
  for (auto argument = arguments.rbegin(); argument != arguments.rend(); ++argument) {
    auto* const entry = static_cast<StackEntry*>(
        std::calloc(1, sizeof(StackEntry) + string_size_ * sizeof(wchar_t)));
    base::UTF8ToWide(*argument).copy(entry->text, string_size_ - 1);
    entry->next = std::exchange(top_, entry);
  }
  function(nullptr, string_size_, nullptr, &top_, &extra);
  Texts results;
  while (top_) {
    results.insert(results.begin(), base::WideToUTF8(top_->text));
    std::free(std::exchange(top_, top_->next));
  }
  return results;
}

void Installer::Tell(int message) {
  if (registered_callback) registered_callback(message);
}

int Installer::registrations() const {
  return static_cast<int>(std::ranges::count(registered_modules, library_.handle()));
}

}  // namespace test
