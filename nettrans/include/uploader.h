// Uploads of the user's songs to the cloud.
#pragma once

#include "platform/win32/unknown.h"

struct IUploader : IUnknown {
 protected:
  ~IUploader() = default;
};
