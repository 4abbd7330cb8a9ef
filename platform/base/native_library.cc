#include "platform/base/native_library.h"

#include <dlfcn.h>
#include <link.h>

#include <cstring>
#include <filesystem>
#include <utility>

#include "platform/base/strings.h"

namespace base {
namespace {

// Of the module that the loader calls by this name: the program has none, a
// library that of the call that has loaded it.
FilePath FullPath(const char* name) {
  if (*name == '/') return FilePath::FromUTF8(name);
  std::error_code error;
  return FilePath::FromUTF8((*name ? std::filesystem::canonical(name, error)
                                   : std::filesystem::read_symlink("/proc/self/exe", error))
                                .string());
}

}  // namespace

std::wstring ModuleFileName(std::wstring_view name) {
  FilePath path(name);
  std::wstring extension = path.Extension();
  if (EqualsIgnoreCase(extension, L".dll")) return path.ReplaceExtension(L".so").value();
  if (EqualsIgnoreCase(extension, L".exe")) return path.RemoveExtension().value();
  return path.value();
}

ScopedNativeLibrary::ScopedNativeLibrary(const FilePath& path) {
  if (path.empty()) return;  // would be the program itself
  FilePath file(ModuleFileName(path.value()));
  handle_ = dlopen(file.AsUTF8().c_str(), RTLD_NOW | RTLD_LOCAL);
}

ScopedNativeLibrary::ScopedNativeLibrary(ScopedNativeLibrary&& other) noexcept
    : handle_(std::exchange(other.handle_, nullptr)) {}

ScopedNativeLibrary& ScopedNativeLibrary::operator=(ScopedNativeLibrary&& other) noexcept {
  std::swap(handle_, other.handle_);
  return *this;
}

ScopedNativeLibrary::~ScopedNativeLibrary() {
  if (handle_) dlclose(handle_);
}

ScopedNativeLibrary ScopedNativeLibrary::Adopt(void* handle) {
  ScopedNativeLibrary library;
  library.handle_ = handle;
  return library;
}

void* ScopedNativeLibrary::Release() { return std::exchange(handle_, nullptr); }

void* ScopedNativeLibrary::GetFunctionPointer(const char* name) const {
  return handle_ ? dlsym(handle_, name) : nullptr;
}

void* ScopedNativeLibrary::GetFunctionPointer(int ordinal) const {
  return GetFunctionPointer(StringPrintf("ordinal_%d", ordinal).c_str());
}

FilePath OwnModuleFolder() {
  Dl_info info;
  link_map* module = nullptr;
  dladdr1(reinterpret_cast<void*>(&OwnModuleFolder), &info, reinterpret_cast<void**>(&module),
          RTLD_DL_LINKMAP);
  return FullPath(module ? module->l_name : "").DirName();
}

std::vector<FilePath> LoadedModules() {
  std::vector<FilePath> modules;
  dl_iterate_phdr(
      [](dl_phdr_info* info, size_t, void* found) {
        auto* modules = static_cast<std::vector<FilePath>*>(found);
        // Only the first one is the program; the kernel's part has no file.
        const bool has_file = modules->empty() || std::strchr(info->dlpi_name, '/');
        if (has_file) modules->push_back(FullPath(info->dlpi_name));
        return 0;
      },
      &modules);
  return modules;
}

}  // namespace base
