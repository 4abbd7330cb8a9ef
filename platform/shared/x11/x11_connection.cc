/*
 * Opens the connection to an X server, checks that it takes our pixels, and gathers what windows
 * need: root, visual, colour map, atoms and whether memory can be shared. Open lets SetUp finish
 * before it starts the event thread, so these fields are written by one thread and only read
 * afterwards. That thread holds a shared_ptr of its own, so the connection stays open until
 * xcb_wait_for_event returns null, even if all other owners let go.
 */
#include "platform/shared/x11/x11_connection.h"

#include <sys/socket.h>
#include <xcb/shm.h>

#include <cstring>
#include <system_error>
#include <thread>

namespace platform {
namespace {

// Counts `number` down along the list: for 1 the first screen is passed over and the second
// returned. Null when there are fewer screens.
const xcb_screen_t* FindScreen(const xcb_setup_t* setup, int number) {
  for (auto screen = xcb_setup_roots_iterator(setup); screen.rem; xcb_screen_next(&screen)) {
    if (number-- == 0) return screen.data;
  }
  return nullptr;
}

bool TakesOurPixels(const xcb_setup_t* setup) {
  if (setup->image_byte_order != XCB_IMAGE_ORDER_LSB_FIRST) return false;
  for (auto format = xcb_setup_pixmap_formats_iterator(setup); format.rem;
       xcb_format_next(&format)) {
    // The depth doesn't settle the storage: a server may pack pixels of depth 24 into 24 bits,
    // while ours take 32.
    if (format.data->depth == X11Connection::kDepth) return format.data->bits_per_pixel == 32;
  }
  return false;
}

xcb_visualid_t FindVisual(const xcb_screen_t* screen) {
  xcb_visualid_t found = XCB_NONE;
  for (auto depth = xcb_screen_allowed_depths_iterator(screen); depth.rem; xcb_depth_next(&depth)) {
    if (depth.data->depth != X11Connection::kDepth) continue;
    for (auto it = xcb_depth_visuals_iterator(depth.data); it.rem; xcb_visualtype_next(&it)) {
      const xcb_visualtype_t& visual = *it.data;
      // With red in 0xFF0000 and the lowest byte first, a pixel lies in memory as blue, green, red
      // and an unused byte.
      if (visual._class != XCB_VISUAL_CLASS_TRUE_COLOR || visual.red_mask != 0xFF0000) continue;
      // Editors that make a child expect the screen's own.
      if (found == XCB_NONE || visual.visual_id == screen->root_visual) found = visual.visual_id;
    }
  }
  return found;
}

}  // namespace

std::shared_ptr<X11Connection> X11Connection::Open(EventHandler handler) {
  ScopedIgnoreSigpipe guard;
  int screen = 0;
  // xcb_connect gives an object even when it fails, so IsAlive has to tell, and the destructor
  // must free it in either case.
  std::shared_ptr<X11Connection> server(new X11Connection(xcb_connect(nullptr, &screen)));
  if (!server->IsAlive() || !server->SetUp(screen)) return nullptr;
  try {
    // It inherits that SIGPIPE is blocked.
    std::thread([server, handler] { server->ServeEvents(handler); }).detach();
  } catch (const std::system_error&) {
    return nullptr;
  }
  return server;
}

bool X11Connection::SetUp(int screen_number) {
  const xcb_setup_t* setup = xcb_get_setup(connection_);
  const xcb_screen_t* screen = FindScreen(setup, screen_number);
  if (!screen || !TakesOurPixels(setup)) return false;
  root_ = screen->root;
  screen_size_ = {screen->width_in_pixels, screen->height_in_pixels};
  visual_ = FindVisual(screen);
  if (visual_ == XCB_NONE) return false;
  colormap_ = screen->default_colormap;
  // A window's colour map must belong to its visual, and the default one belongs to the root's.
  if (visual_ != screen->root_visual) {
    colormap_ = NewId();
    xcb_create_colormap(connection_, XCB_COLORMAP_ALLOC_NONE, colormap_, root_, visual_);
  }
  atoms_ = {Intern("WM_PROTOCOLS"), Intern("WM_DELETE_WINDOW"), Intern("_NET_WM_NAME"),
            Intern("UTF8_STRING")};
  shares_memory_ = CanShareMemory();
  // A connection lost on the way leaves atoms of 0; this keeps Open from handing it out.
  return IsAlive();
}

xcb_atom_t X11Connection::Intern(const char* name) {
  const auto reply = Owned(xcb_intern_atom_reply(
      connection_, xcb_intern_atom(connection_, false, std::strlen(name), name), nullptr));
  return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}

// Files travel over local sockets only, and since version 1.2 of the extension.
bool X11Connection::CanShareMemory() {
  // Stays 0 if getsockopt fails, which then counts as not local.
  int domain = 0;
  socklen_t size = sizeof(domain);
  getsockopt(xcb_get_file_descriptor(connection_), SOL_SOCKET, SO_DOMAIN, &domain, &size);
  const xcb_query_extension_reply_t* extension = xcb_get_extension_data(connection_, &xcb_shm_id);
  // Asked before the version, since a request to an absent extension makes libxcb shut the
  // connection down.
  if (domain != AF_UNIX || !extension || !extension->present) return false;
  const auto version =
      Owned(xcb_shm_query_version_reply(connection_, xcb_shm_query_version(connection_), nullptr));
  // 1.1 is refused, 1.2 and 2.0 pass.
  return version && (version->major_version > 1 || version->minor_version >= 2);
}

void X11Connection::ServeEvents(EventHandler handler) {
  pthread_setname_np(pthread_self(), "X11 events");
  while (const auto event = Owned(xcb_wait_for_event(connection_))) handler(*this, *event);
}

// May have to ask the server for more ids. On failure libxcb returns 0xFFFFFFFF, which is over the
// limit and so becomes XCB_NONE.
xcb_window_t X11Connection::NewId() {
  ScopedIgnoreSigpipe guard;
  const uint32_t id = xcb_generate_id(connection_);
  return id < kX11IdLimit ? id : XCB_NONE;
}

bool X11Connection::KnowsWindow(xcb_window_t id) {
  ScopedIgnoreSigpipe guard;
  return Owned(xcb_get_window_attributes_reply(
             connection_, xcb_get_window_attributes(connection_, id), nullptr)) != nullptr;
}

bool X11Connection::Succeeded(xcb_void_cookie_t checked_request) {
  ScopedIgnoreSigpipe guard;
  // With the answer to a later request at hand, the check itself never waits.
  Sync();
  // A lost connection yields no error for the request either, so only a live one proves success.
  return !Owned(xcb_request_check(connection_, checked_request)) && IsAlive();
}

// The focus itself is of no interest. The server handles a connection's requests in order, so the
// answer to this one shows that the earlier ones are done.
void X11Connection::Sync() {
  ScopedIgnoreSigpipe guard;
  Owned(xcb_get_input_focus_reply(connection_, xcb_get_input_focus(connection_), nullptr));
}

}  // namespace platform
