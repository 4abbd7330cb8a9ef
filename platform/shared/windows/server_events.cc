/*
 * Sorts the events of an X11 connection by type and passes them on by window handle. Input and
 * requests to close become posted messages for the window's thread; exposure, moves and
 * destruction are dealt with on the spot. Types without a case are ignored.
 */
#include "platform/shared/windows/server_events.h"

#include "platform/shared/windows/desktop.h"
#include "platform/shared/windows/pointer_message.h"

namespace platform {
namespace {

// Set in the type of an event that another client has sent, as a window manager does.
constexpr uint8_t kSentEvent = 0x80;

template <class Event>
const Event& As(const xcb_generic_event_t& event) {
  // All xcb events begin with the same response type, which tells the caller the real one.
  return reinterpret_cast<const Event&>(event);
}

void OnExpose(const xcb_expose_event_t& event) {
  const WindowPtr window = FindWindow(ToHandle(event.window));
  if (!window) return;
  std::lock_guard hold(window->surface_mutex);
  // The kept pixels are shown again, so uncovering a window needs no WM_PAINT.
  if (window->native) window->native->PresentRows(event.y, event.height);
}

void OnConfigure(const xcb_configure_notify_event_t& event, uint32_t sequence) {
  // X11 gives a size where RECT has edges: x 10 and width 300 become left 10 and right 310.
  AdoptServerPlace(ToHandle(event.window),
                   {event.x, event.y, event.x + event.width, event.y + event.height}, sequence);
}

void OnMotion(const xcb_motion_notify_event_t& event) {
  PostPointerMessage(ToHandle(event.event), WM_MOUSEMOVE, event.event_x, event.event_y,
                     event.state & XCB_BUTTON_MASK_1);
}

void OnButton(const xcb_button_press_event_t& event, bool pressed) {
  // Other buttons are dropped, among them those that X11 uses for the wheel.
  if (event.detail != XCB_BUTTON_INDEX_1) return;
  PostPointerMessage(ToHandle(event.event), pressed ? WM_LBUTTONDOWN : WM_LBUTTONUP, event.event_x,
                     event.event_y, pressed);
}

void OnClientMessage(const X11Connection::Atoms& atoms, const xcb_client_message_event_t& event) {
  if (event.type == atoms.wm_protocols && event.data.data32[0] == atoms.wm_delete_window) {
    // Only asks: the window's procedure decides whether it closes.
    PostMessageW(ToHandle(event.window), WM_CLOSE, 0, 0);
  }
}

}  // namespace

void OnServerEvent(const X11Connection& server, const xcb_generic_event_t& event) {
  // Without the mask, a sent client message, 0xA1, would not match its case, 0x21.
  switch (event.response_type & ~kSentEvent) {
    case XCB_EXPOSE: return OnExpose(As<xcb_expose_event_t>(event));
    case XCB_CONFIGURE_NOTIFY:
      return OnConfigure(As<xcb_configure_notify_event_t>(event), event.full_sequence);
    case XCB_MOTION_NOTIFY: return OnMotion(As<xcb_motion_notify_event_t>(event));
    case XCB_BUTTON_PRESS: return OnButton(As<xcb_button_press_event_t>(event), true);
    case XCB_BUTTON_RELEASE: return OnButton(As<xcb_button_release_event_t>(event), false);
    case XCB_CLIENT_MESSAGE:
      return OnClientMessage(server.atoms(), As<xcb_client_message_event_t>(event));
    // A foreign parent takes its children with it.
    case XCB_DESTROY_NOTIFY:
      return RemoveWindow(ToHandle(As<xcb_destroy_notify_event_t>(event).window));
  }
}

}  // namespace platform
