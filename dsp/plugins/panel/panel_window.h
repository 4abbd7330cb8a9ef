// The child window that shows a parameter panel and takes the pointer.
#pragma once

#include <memory>

#include "dsp/plugins/panel/parameter_panel.h"
#include "platform/base/lock.h"
#include "platform/shared/include/window.h"

namespace dsp {

// It shares its owner's lock: the owner holds it for every call, and the window while it
// handles a message. So once Destroy has returned, on any thread, neither panel nor
// listener is used again.
class PanelWindow : public std::enable_shared_from_this<PanelWindow> {
 public:
  // What the user does. The window shows the panel anew after each.
  class Listener {
   public:
    virtual void OnParameterSelected(int index) = 0;
    virtual void OnSliderReleased(int position) = 0;

   protected:
    ~Listener() = default;
  };

  // Hidden, on the thread that serves its messages. Null when the parent is no window.
  static std::shared_ptr<PanelWindow> Create(HWND parent, std::shared_ptr<base::Lock> lock,
                                             const ParameterPanel* panel, Listener* listener);
  // Before the owner lets it go.
  void Destroy();

  // Dead when the host has destroyed the parent.
  HWND handle() const { return handle_; }
  // At the parent's top-left corner, with the list closed.
  void Show();

 private:
  PanelWindow(std::shared_ptr<base::Lock> lock, const ParameterPanel* panel, Listener* listener)
      : lock_(std::move(lock)), panel_(panel), listener_(listener) {}

  static LRESULT Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
  void Handle(UINT message, int x, int y);
  void Paint();
  void OnButtonDown(int x, int y);
  void OnButtonDownInOpenList(int x, int y);
  void OnDrag(int x, int y);
  void OnButtonUp();
  void ScrollTo(int first_row);

  const std::shared_ptr<base::Lock> lock_;
  const ParameterPanel* const panel_;
  Listener* listener_;  // null after Destroy
  HWND handle_ = nullptr;
  PanelGesture gesture_;
};

}  // namespace dsp
