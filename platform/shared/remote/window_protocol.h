// How processes reach each other's named windows.
//
// A window's socket is called "window-<digest of kind, class and title>-<random>", so it is
// found without a word from its owner. Each packet is a WindowRequest, followed by the data
// of a WM_COPYDATA; that one alone is answered, with an LRESULT.
#pragma once

#include <sys/socket.h>

#include <string>

#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/md5.h"
#include "platform/base/strings.h"
#include "platform/shared/include/named_window.h"

namespace platform {

struct WindowRequest {
  enum Kind : uint32_t { kPost, kCopyData };

  Kind kind;
  uint32_t message;
  uint64_t wparam;  // or dwData
  int64_t lparam;
};
static_assert(sizeof(WindowRequest) == 24);

inline std::wstring WindowSocketPrefix(WindowKind kind, const wchar_t* class_name,
                                       const wchar_t* title) {
  std::wstring name = kind == WindowKind::kTopLevel ? L"t" : L"m";
  for (const wchar_t* part : {class_name, title}) name.append(part ? part : L"").push_back(0);
  const std::string digest = base::MD5String(base::WideToUTF8(base::ToLowerASCII(name)));
  return L"window-" + base::UTF8ToWide(digest) + L"-";
}

inline base::ScopedFD NewWindowSocket() {
  return base::ScopedFD(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
}

}  // namespace platform
