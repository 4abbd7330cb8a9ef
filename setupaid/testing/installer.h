// A small installer: it owns a stack, and drives the built setupaid.so.
#pragma once

#include <string>
#include <vector>

#include "platform/base/native_library.h"
#include "setupaid/include/setupaid.h"

namespace test {

// In UTF-8.
using Texts = std::vector<std::string>;

// One at a time, on one thread.
class Installer {
 public:
  // Loads the library and calls k00. Throws when it isn't there.
  explicit Installer(int string_size = 8192);
  ~Installer();

  // Calls an export with arguments in the order in which it pops them. Gives all that is on
  // the stack afterwards, from the bottom up: its results in the order of their pushes.
  Texts Call(const char* name, const Texts& arguments = {});

  // Sends a message to the callback that the library has registered.
  void Tell(int message);
  void Unload() { Tell(setupaid::kUnloadMessage); }
  // How often the library has registered one under its own handle.
  int registrations() const;

 private:
  const int string_size_;
  const base::ScopedNativeLibrary library_;
  setupaid::StackEntry* top_ = nullptr;
};

}  // namespace test
