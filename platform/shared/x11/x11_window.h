// A window's end on an X11 server.
//
// One thread at a time uses it. The server has done each call when it returns; without
// a server they do nothing.
#pragma once

#include <memory>
#include <string>

#include "platform/base/files.h"
#include "platform/shared/include/painting.h"
#include "platform/shared/x11/x11_connection.h"

namespace platform {

class X11Window {
 public:
  // Unmapped. XCB_NONE for a parent is the root, here and below. Null when the server
  // refuses.
  static std::unique_ptr<X11Window> Create(std::shared_ptr<X11Connection> server, xcb_window_t id,
                                           xcb_window_t parent, const RECT& place,
                                           const std::string& title);
  X11Window(const X11Window&) = delete;
  X11Window& operator=(const X11Window&) = delete;
  ~X11Window();

  void Show(bool visible);
  void Place(const RECT& place);
  void SetParent(xcb_window_t parent);
  // Takes note of a place that the server has reported after our request `sequence`.
  // False when it is no news, or a later request of ours has overtaken it.
  bool AdoptPlace(const RECT& place, uint32_t sequence);

  // The pixels to show from now on. `file` is where they are mapped from, if anywhere.
  void SetSurface(const Surface& surface, base::ScopedFD file);
  void PresentRows(int top, int count);

 private:
  X11Window(std::shared_ptr<X11Connection> server, xcb_window_t id, const RECT& place);

  void Introduce(const std::string& title);
  void SendRows(int top, int count);
  void Unshare();

  const std::shared_ptr<X11Connection> server_;
  xcb_connection_t* const connection_;
  const xcb_window_t id_;
  const xcb_gcontext_t context_;
  const uint32_t segment_;  // of shared memory

  RECT place_;              // as the server has it
  uint32_t placed_by_ = 0;  // the sequence number of our last request for a place
  bool mapped_ = false;
  Surface surface_{};
  bool shared_ = false;
};

}  // namespace platform
