// Downloads from other users and from content servers.
#pragma once

#include <functional>

#include "platform/win32/unknown.h"

struct IP2P : IUnknown {
  // Whether downloads can begin.
  virtual bool IsReady() = 0;
  // Called each time that they can begin, on a thread of the core.
  virtual void SetReadyCallback(std::function<void()> ready) = 0;

 protected:
  ~IP2P() = default;
};
