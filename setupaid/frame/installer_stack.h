// The installer's stack of texts, over which all arguments and results travel.
#pragma once

#include <string>
#include <string_view>

#include "setupaid/include/setupaid.h"

namespace setupaid {

// "0x1F" is hexadecimal, "017" octal, all else decimal with an optional "-". Reading stops at
// the first other character, and wraps at 32 bits.
int InstallerParseInt(std::wstring_view text);

// For the installer's thread.
class InstallerStack {
 public:
  // Without a stack, pops find nothing and pushes are dropped.
  InstallerStack() = default;
  InstallerStack(StackEntry** top, int string_size);

  // At most `buffer_size` - 1 characters; empty when the stack is.
  std::wstring PopString(size_t buffer_size);
  int PopInt();
  // Cut to the installer's string size.
  void PushString(std::wstring_view text);
  void PushInt(int value);

 private:
  StackEntry** top_ = nullptr;
  size_t string_size_ = 0;  // with the terminating zero
};

}  // namespace setupaid
