// Downloads from other users and from content servers.
#pragma once

#include "platform/win32/unknown.h"

struct IP2P : IUnknown {
  // Whether downloads can begin.
  virtual bool IsReady() = 0;

 protected:
  ~IP2P() = default;
};
