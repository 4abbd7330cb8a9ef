// The thread on which video renderers are made, and which serves their windows.
#pragma once

#include "platform/base/thread.h"
#include "platform/graph/interfaces.h"

namespace playcore {

// It runs from construction to destruction, and its renderers' windows end with it.
class VideoRendererMessageThread : public base::Thread {
 public:
  VideoRendererMessageThread();
  ~VideoRendererMessageThread() override;

  // Waits for the thread, so it can't be called there. E_FAIL when the system gave none.
  HRESULT CreateRenderer(REFCLSID clsid, IBaseFilter** out);
};

}  // namespace playcore
