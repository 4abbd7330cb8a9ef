/*
 * Keeps one server connection for the process and gives out handles that don't repeat. A lost
 * server is replaced only while no window but message-only ones exists. The screen's lock is taken
 * before the desktop's.
 */
#include "platform/shared/windows/screen.h"

#include <algorithm>
#include <atomic>
#include <set>

#include "platform/base/settings.h"
#include "platform/shared/windows/desktop.h"
#include "platform/shared/windows/server_events.h"

namespace platform {
namespace {

struct Screen {
  static Screen& Get() {
    static Screen* const screen = new Screen;
    return *screen;
  }

  std::mutex mutex;
  std::shared_ptr<X11Connection> server;
  // Servers give the ids of destroyed windows out again, and a second server begins
  // with those of the first.
  std::set<xcb_window_t> used_ids;
};

bool HasWindows() {
  std::lock_guard hold(Desktop::Get().mutex);
  return std::ranges::any_of(Desktop::Get().windows,
                             [](const auto& entry) { return !entry.second->message_only; });
}

}  // namespace

std::optional<std::shared_ptr<X11Connection>> ChooseScreen() {
  Screen& screen = Screen::Get();
  std::lock_guard hold(screen.mutex);
  if (screen.server && screen.server->IsAlive()) return screen.server;
  screen.server = nullptr;
  // A null server, unlike nullopt, is a valid choice: the new window goes off screen beside those
  // that are left.
  if (HasWindows()) return nullptr;
  const std::string setting = base::GetSetting("SCREEN", "");
  if (setting != "null") screen.server = X11Connection::Open(&OnServerEvent);
  if (setting == "x11" && !screen.server) return std::nullopt;
  return screen.server;
}

HWND NewHandle(X11Connection* server) {
  // Counts up from the limit of X11 ids, so the two kinds of handle can't meet.
  static std::atomic<uintptr_t> next_off_screen{kX11IdLimit};
  if (!server) return reinterpret_cast<HWND>(next_off_screen++);
  std::lock_guard hold(Screen::Get().mutex);
  // Beyond that many, the server has only used ones left.
  for (size_t tries = Screen::Get().used_ids.size() + 1; tries > 0; --tries) {
    const xcb_window_t id = server->NewId();
    if (id != XCB_NONE && Screen::Get().used_ids.insert(id).second) return ToHandle(id);
  }
  return nullptr;
}

}  // namespace platform
