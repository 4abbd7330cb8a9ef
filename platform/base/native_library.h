// Shared libraries: loading them, finding what they offer, and where they lie.
#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "platform/base/file_path.h"

namespace base {

// How a module or program of the system is called here: "codecs.dll" is
// "codecs.so", "faultmail.exe" is "faultmail"; other names stay.
std::wstring ModuleFileName(std::wstring_view name);

// Loaded for as long as the object lives.
class ScopedNativeLibrary {
 public:
  ScopedNativeLibrary() = default;
  // The name at the path's end follows the rule above. An empty path is no library.
  explicit ScopedNativeLibrary(const FilePath& path);
  ScopedNativeLibrary(ScopedNativeLibrary&& other) noexcept;
  ScopedNativeLibrary& operator=(ScopedNativeLibrary&& other) noexcept;
  ~ScopedNativeLibrary();

  // A handle that Release has given.
  static ScopedNativeLibrary Adopt(void* handle);
  // The library stays loaded.
  void* Release();

  bool is_valid() const { return handle_ != nullptr; }
  // As plug-ins want it that are told where they lie.
  void* handle() const { return handle_; }

  // Null when the library has none. What a library offers by number answers to
  // the name "ordinal_<number>".
  void* GetFunctionPointer(const char* name) const;
  void* GetFunctionPointer(int ordinal) const;
  template <class Function, class Key>
  Function* Get(Key key) const {
    static_assert(std::is_function_v<Function>);
    return reinterpret_cast<Function*>(GetFunctionPointer(key));
  }

 private:
  void* handle_ = nullptr;
};

// The folder of the library, or program, that this code is linked into.
FilePath OwnModuleFolder();
// With full paths, the program first.
std::vector<FilePath> LoadedModules();

}  // namespace base

// The readable name and the number of an exported function:
//   ZENMO_EXPORT HRESULT CreateDecoderEx(IDecoderEx** out) { ... }
//   ZENMO_ORDINAL(2, CreateDecoderEx)
#define ZENMO_EXPORT extern "C" __attribute__((visibility("default")))
#define ZENMO_ORDINAL(number, function) \
  ZENMO_EXPORT __attribute__((alias(#function))) decltype(function) ordinal_##number;
