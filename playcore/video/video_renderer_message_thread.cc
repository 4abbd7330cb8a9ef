/*
 * Runs a thread with a UI message loop and COM, and creates renderers on it for callers that wait.
 */
#include "playcore/video/video_renderer_message_thread.h"

#include "platform/win32/com.h"

namespace playcore {

VideoRendererMessageThread::VideoRendererMessageThread() : Thread("VideoRendererMessageThread") {
  if (!StartWithOptions({base::MessageLoop::TYPE_UI})) return;
  task_runner()->PostTask(FROM_HERE, [] { CoInitialize(nullptr); });
}

VideoRendererMessageThread::~VideoRendererMessageThread() {
  // COM has to be closed on the thread that opened it, hence a task before Stop.
  if (IsRunning()) task_runner()->PostTask(FROM_HERE, &CoUninitialize);
  Stop();
}

HRESULT VideoRendererMessageThread::CreateRenderer(REFCLSID clsid, IBaseFilter** out) {
  // The posted task refers to these locals, so the function mustn't return before the signal.
  base::WaitableEvent done(false, false);
  HRESULT result = E_FAIL;
  const auto create = [&] {
    result = CoCreateInstance(clsid, nullptr, IBaseFilter::kIid, reinterpret_cast<void**>(out));
    done.Signal();
  };
  if (IsRunning() && task_runner()->PostTask(FROM_HERE, create)) done.Wait();
  return result;
}

}  // namespace playcore
