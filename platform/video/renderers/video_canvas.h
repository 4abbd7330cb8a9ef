// Draws a renderer's pictures at a place of a window, and keeps the last one for repaints.
// It is also the system's allocator-presenter for VMR-7.
#pragma once

#include <mutex>

#include "common/unknown.h"
#include "platform/video/pixels/drawing.h"
#include "platform/video/pixels/picture_type.h"
#include "platform/video/renderers/vmr_interfaces.h"

namespace video {

// Any thread may call it. Without a window, or with a dead one, nothing is drawn.
class VideoCanvas : public zenmo::Implements<IVMRWindowlessControl, IVMRSurfaceAllocator> {
 public:
  // Of the pictures that follow.
  void SetType(const PictureType& type);
  void Show(const Picture& picture);
  // The last picture, stretched to a place of another window.
  void DrawElsewhere(HWND window, const RECT& place);

  // IVMRWindowlessControl. It always shows the whole picture: a source is E_NOTIMPL.
  HRESULT GetNativeVideoSize(LONG* width, LONG* height, LONG* aspect_x, LONG* aspect_y) override;
  HRESULT SetVideoPosition(const RECT* source, const RECT* destination) override;
  HRESULT SetAspectRatioMode(DWORD mode) override;
  HRESULT SetVideoClippingWindow(HWND window) override;
  HRESULT RepaintVideo(HWND window) override;
  HRESULT GetCurrentImage(BYTE** bitmap) override;

  // IVMRSurfaceAllocator. It has nothing to tell the filter.
  HRESULT AdviseNotify(IVMRSurfaceAllocatorNotify* notify) override {
    return notify ? S_OK : E_POINTER;
  }

 private:
  // Under the lock.
  void Draw();

  std::mutex mutex_;
  PictureType type_;
  HWND window_ = nullptr;
  RECT destination_{};
  bool letterbox_ = false;
  PictureBuffer last_;
  PicturePainter painter_;
};

}  // namespace video
