#include "platform/base/native_library.h"

#include <dlfcn.h>
#include <link.h>

#include <utility>

#include "platform/base/path_service.h"
#include "platform/base/strings.h"

namespace base {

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
  void* here = reinterpret_cast<void*>(&OwnModuleFolder);
  FilePath folder;
  // A program may name itself as it was started, without its folder.
  if (dladdr(here, &info) != 0 && info.dli_fname && info.dli_fname[0] == '/') {
    folder = FilePath::FromUTF8(info.dli_fname).DirName();
  } else {
    PathService::Get(DIR_EXE, &folder);
  }
  return folder;
}

std::vector<FilePath> LoadedModules() {
  std::vector<FilePath> modules;
  dl_iterate_phdr(
      [](dl_phdr_info* info, size_t, void* found) {
        auto* modules = static_cast<std::vector<FilePath>*>(found);
        FilePath path = FilePath::FromUTF8(info->dlpi_name);
        if (modules->empty()) {
          char* program = realpath("/proc/self/exe", nullptr);
          path = FilePath::FromUTF8(program ? program : "");
          free(program);
        }
        if (path.IsAbsolute()) modules->push_back(path);
        return 0;
      },
      &modules);
  return modules;
}

}  // namespace base
