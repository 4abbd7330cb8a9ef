// The connection to an X11 server, and the thread "X11 events" that listens to it.
//
// Any thread may use it. Once the server has gone all requests fail at once, and the
// thread ends.
#pragma once

#include <memory>

#include "platform/shared/x11/xcb.h"
#include "platform/win32/types.h"

namespace platform {

class X11Connection {
 public:
  using EventHandler = void (*)(const X11Connection& server, const xcb_generic_event_t& event);

  // Of all our windows: 8 bits for each colour, in 32 bits a pixel.
  static constexpr uint8_t kDepth = 24;

  struct Atoms {
    xcb_atom_t wm_protocols;
    xcb_atom_t wm_delete_window;
    xcb_atom_t net_wm_name;
    xcb_atom_t utf8_string;
  };

  // To the server that DISPLAY names. Null when there is none, or it can't show such
  // pixels.
  static std::shared_ptr<X11Connection> Open(EventHandler handler);
  X11Connection(const X11Connection&) = delete;
  X11Connection& operator=(const X11Connection&) = delete;
  ~X11Connection() { xcb_disconnect(connection_); }

  bool IsAlive() const { return !xcb_connection_has_error(connection_); }
  // XCB_NONE when there is none.
  xcb_window_t NewId();

  // These three wait for the server's answer.
  bool KnowsWindow(xcb_window_t id);
  bool Succeeded(xcb_void_cookie_t checked_request);
  // Returns when the server has done all that was asked before.
  void Sync();

  xcb_connection_t* get() const { return connection_; }
  xcb_window_t root() const { return root_; }
  SIZE screen_size() const { return screen_size_; }
  xcb_visualid_t visual() const { return visual_; }
  xcb_colormap_t colormap() const { return colormap_; }
  const Atoms& atoms() const { return atoms_; }
  // Whether it can be handed a file to map.
  bool shares_memory() const { return shares_memory_; }

 private:
  explicit X11Connection(xcb_connection_t* connection) : connection_(connection) {}

  bool SetUp(int screen_number);
  xcb_atom_t Intern(const char* name);
  bool CanShareMemory();
  void ServeEvents(EventHandler handler);

  xcb_connection_t* const connection_;
  xcb_window_t root_ = XCB_NONE;
  SIZE screen_size_{};
  xcb_visualid_t visual_ = XCB_NONE;
  xcb_colormap_t colormap_ = XCB_NONE;
  Atoms atoms_{};
  bool shares_memory_ = false;
};

}  // namespace platform
