/*
 * Creates, moves and fills one window on the server. Pixels go one of two ways: SetSurface tries
 * to attach the surface's file to the server, and PresentRows then names rows in that shared
 * memory, or has SendRows push them through the socket if there is none. Create and Place note the
 * sequence number of their request, by which AdoptPlace tells reports that are out of date. The
 * wait at the end of drawing matters most, as the caller may reuse the pixels after it.
 */
#include "platform/shared/x11/x11_window.h"

#include <xcb/shm.h>

#include <algorithm>

namespace platform {
namespace {

constexpr uint32_t kEvents = XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_STRUCTURE_NOTIFY |
                             XCB_EVENT_MASK_POINTER_MOTION | XCB_EVENT_MASK_BUTTON_PRESS |
                             XCB_EVENT_MASK_BUTTON_RELEASE;

// A server has no empty windows.
RECT AtLeastOnePixel(const RECT& place) {
  // {10, 10, 10, 40} becomes {10, 10, 11, 40}. A right edge left of the left one also ends up one
  // pixel wide.
  return {place.left, place.top, std::max(place.right, place.left + 1),
          std::max(place.bottom, place.top + 1)};
}

}  // namespace

// server_ has to be declared before the members that are initialised from it. The ids for context
// and segment are only reserved here; nothing exists under them yet.
X11Window::X11Window(std::shared_ptr<X11Connection> server, xcb_window_t id, const RECT& place)
    : server_(std::move(server)),
      connection_(server_->get()),
      id_(id),
      context_(server_->NewId()),
      segment_(server_->NewId()),
      place_(place) {}

std::unique_ptr<X11Window> X11Window::Create(std::shared_ptr<X11Connection> server, xcb_window_t id,
                                             xcb_window_t parent, const RECT& wanted_place,
                                             const std::string& title) {
  ScopedIgnoreSigpipe guard;
  const RECT place = AtLeastOnePixel(wanted_place);
  // Border and colour map are named, since a foreign parent may have another depth.
  const uint32_t values[] = {0, 0, kEvents, server->colormap()};
  // The server reads the values in the order of the mask's bits, lowest first: background, border,
  // events, colour map.
  const xcb_void_cookie_t request = xcb_create_window_checked(
      server->get(), X11Connection::kDepth, id, parent ? parent : server->root(), place.left,
      place.top, Width(place), Height(place), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, server->visual(),
      XCB_CW_BACK_PIXEL | XCB_CW_BORDER_PIXEL | XCB_CW_EVENT_MASK | XCB_CW_COLORMAP, values);
  // The object is made only after this, since its destructor would destroy a window that was
  // refused.
  if (!server->Succeeded(request)) return nullptr;

  std::unique_ptr<X11Window> window(new X11Window(std::move(server), id, place));
  // Creation counts as the first request for a place, so AdoptPlace accepts reports from here on.
  window->placed_by_ = request.sequence;
  xcb_create_gc(window->connection_, window->context_, id, 0, nullptr);
  window->Introduce(title);
  window->server_->Sync();
  return window;
}

X11Window::~X11Window() {
  ScopedIgnoreSigpipe guard;
  Unshare();
  xcb_free_gc(connection_, context_);
  // The server destroys the window's children along with it.
  xcb_destroy_window(connection_, id_);
  server_->Sync();
}

// Tells a window manager the title, and to ask before it closes the window.
void X11Window::Introduce(const std::string& title) {
  const X11Connection::Atoms& atoms = server_->atoms();
  for (xcb_atom_t name : {xcb_atom_t{XCB_ATOM_WM_NAME}, atoms.net_wm_name}) {
    xcb_change_property(connection_, XCB_PROP_MODE_REPLACE, id_, name, atoms.utf8_string, 8,
                        title.size(), title.data());
  }
  // Without this entry a window manager usually closes a window by cutting the client's
  // connection, and with it all other windows.
  xcb_change_property(connection_, XCB_PROP_MODE_REPLACE, id_, atoms.wm_protocols, XCB_ATOM_ATOM,
                      32, 1, &atoms.wm_delete_window);
}

void X11Window::Show(bool visible) {
  ScopedIgnoreSigpipe guard;
  // PresentRows draws nothing while this is false.
  mapped_ = visible;
  visible ? xcb_map_window(connection_, id_) : xcb_unmap_window(connection_, id_);
  server_->Sync();
}

void X11Window::Place(const RECT& place) {
  ScopedIgnoreSigpipe guard;
  place_ = AtLeastOnePixel(place);
  const int32_t values[] = {place_.left, place_.top, Width(place_), Height(place_)};
  constexpr uint16_t kFields = XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH |
                               XCB_CONFIG_WINDOW_HEIGHT;
  placed_by_ = xcb_configure_window(connection_, id_, kFields, values).sequence;
  server_->Sync();
}

void X11Window::SetParent(xcb_window_t parent) {
  ScopedIgnoreSigpipe guard;
  // Left and top stay the same numbers but now count from the new parent's corner.
  xcb_reparent_window(connection_, id_, parent ? parent : server_->root(), place_.left, place_.top);
  server_->Sync();
}

bool X11Window::AdoptPlace(const RECT& place, uint32_t sequence) {
  // The signed difference keeps the order when the counter wraps: 2 - 0xFFFFFFFE is 4, so 2 is the
  // later one. An equal number passes, as that report follows our request.
  if (static_cast<int32_t>(sequence - placed_by_) < 0 || place == place_) return false;
  place_ = place;
  return true;
}

void X11Window::SetSurface(const Surface& surface, base::ScopedFD file) {
  ScopedIgnoreSigpipe guard;
  // Each surface uses the same segment id, so the old one must be detached before the next is
  // attached.
  Unshare();
  surface_ = surface;
  // The file is still ours on this path and closes with `file`. shared_ stays false, so rows go
  // through the socket, as they do when the server refuses to attach.
  if (!file.is_valid() || !server_->shares_memory() || !server_->IsAlive()) return;
  // libxcb closes the file.
  shared_ = server_->Succeeded(
      xcb_shm_attach_fd_checked(connection_, segment_, file.release(), /*read_only=*/true));
}

void X11Window::Unshare() {
  if (shared_) xcb_shm_detach(connection_, segment_);
  shared_ = false;
}

void X11Window::PresentRows(int top, int count) {
  // Of a surface 100 rows high, 20 rows from row 90 become 10. From row 100 on nothing is left,
  // and the call returns.
  count = std::min(count, surface_.height - top);
  if (!mapped_ || !surface_.pixels || count <= 0) return;
  ScopedIgnoreSigpipe guard;
  if (shared_) {
    // Only the position travels. The server gets the size of the whole picture to find row `top`
    // in the segment by itself.
    xcb_shm_put_image(connection_, id_, context_, surface_.width, surface_.height, 0, top,
                      surface_.width, count, 0, top, X11Connection::kDepth,
                      XCB_IMAGE_FORMAT_Z_PIXMAP, /*send_event=*/false, segment_, 0);
  } else {
    SendRows(top, count);
  }
  // Nobody may draw the next picture while the server reads this one.
  server_->Sync();
}

// In as many requests as the server's limit asks for, which counts units of 4 bytes.
void X11Window::SendRows(int top, int count) {
  constexpr int64_t kHeaderUnits = 8;
  // A pixel fills one unit, so units left over are pixels. With a limit of 65535 and a width of
  // 1000 that makes 65527 / 1000 = 65 rows a request, and 200 rows go as 65, 65, 65 and 5.
  const int64_t pixels_per_request = xcb_get_maximum_request_length(connection_) - kHeaderUnits;
  // At least 1, or the loop would stand still: libxcb reports a limit of 0 once the connection has
  // failed. PresentRows ensures that `count` is 1 or more, as clamp needs.
  const int step = std::clamp<int64_t>(pixels_per_request / surface_.width, 1, count);
  for (int y = top; y < top + count; y += step) {
    const int rows = std::min(step, top + count - y);
    xcb_put_image(connection_, XCB_IMAGE_FORMAT_Z_PIXMAP, id_, context_, surface_.width, rows, 0, y,
                  0, X11Connection::kDepth, sizeof(uint32_t) * surface_.width * rows,
                  reinterpret_cast<const uint8_t*>(surface_.pixels + y * surface_.width));
  }
}

}  // namespace platform
