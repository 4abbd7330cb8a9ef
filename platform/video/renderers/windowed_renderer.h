// The Video Renderer: it shows 32-bit RGB in a window of its own.
#pragma once

#include "platform/video/renderers/timed_renderer.h"
#include "platform/video/renderers/video_canvas.h"
#include "platform/video/renderers/video_window.h"
#include "platform/video/video_renderers.h"

namespace video {

// The window belongs to the thread that makes the filter, and ends with it or with its
// owner. The stream goes on without it.
class WindowedRenderer : public zenmo::ImplementsOn<TimedRenderer, IVideoWindow, IBasicVideo2> {
 public:
  explicit WindowedRenderer(REFCLSID clsid = CLSID_VideoRenderer);
  ~WindowedRenderer() override;

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;
  HRESULT CheckMediaType(const MediaType* type) override;

  // IVideoWindow
  HRESULT put_Owner(HWND owner) override;
  HRESULT put_MessageDrain(HWND drain) override;
  HRESULT put_Visible(LONG visible) override;
  HRESULT get_Visible(LONG* out) override;
  HRESULT SetWindowPosition(LONG left, LONG top, LONG width, LONG height) override;

  // IBasicVideo2
  HRESULT GetCurrentImage(LONG* size, LONG* buffer) override;
  HRESULT GetPreferredAspectRatio(LONG* x, LONG* y) override;

 protected:
  HRESULT Prepare(const PictureType& type) override;
  void Show(const Picture& picture) override { canvas_->Show(picture); }

  void CloseWindow() { DestroyWindow(window_); }

  // Replaced only before the connection.
  scoped_refptr<VideoCanvas> canvas_ = zenmo::Make<VideoCanvas>();

 private:
  const HWND window_;

  std::mutex window_mutex_;  // for what follows; the canvas is called inside it
  HWND owner_ = nullptr;
  RECT place_{};
  bool visible_ = false;
};

}  // namespace video
