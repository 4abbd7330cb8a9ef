/*
 * Plays an address with a player that reports by messages to a window. PlayAddress makes the
 * window, then the player, and starts it; FollowToEnd takes the messages on the same thread,
 * prints them, and stops at a final state or when the window is closed.
 */
#include "address_player.h"

#include <cstdio>
#include <optional>

#include "platform/base/encodings.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/older_player.h"
#include "playcore/include/player_settings.h"
#include "status_lines.h"
#include "video_window.h"

namespace {

// The values that come in the wParam of kPlayerState. OnState passes over others without ending
// the loop.
enum State : WPARAM {
  kStopped = 2,
  kOpened = 4,
  kEnded = 5,
  kError = 6,
  kNoDevice = 9,
  kOpening = 10,
};

bool Fail(const char* why) {
  printf("\n%s\n", why);
  return false;
}

// Whether the song has played, once it is over.
std::optional<bool> OnState(WPARAM state, ICorePlayer* player, StatusLines* lines) {
  switch (state) {
    case kOpening: puts("Opening"); break;
    case kOpened: {
      PlayInfo info{};
      player->GetPlayInfo(&info);
      lines->PrintOpened(info);
      break;
    }
    case kEnded: puts("\nEnded"); return true;
    case kStopped: return Fail("Can't play this: no answer, or no known format");
    case kError:
      return Fail("Can't play this to its end: the download or the sound device has failed");
    case kNoDevice: return Fail("There is no audio device");
  }
  return std::nullopt;
}

bool FollowToEnd(ICorePlayer* player, HWND window) {
  StatusLines lines;
  std::optional<bool> played;
  MSG message;
  // `played` is tested first, so that after a final state the loop doesn't block waiting for one
  // more message. WM_QUIT ends it without a result, which counts as not played.
  while (!played && GetMessageW(&message, window, 0, 0)) {
    // Worked out for each message, but used only for duration and position.
    const int64_t time = PlayerMessageTime(message.wParam, message.lParam);
    switch (message.message) {
      case kPlayerState: played = OnState(message.wParam, player, &lines); break;
      case kPlayerBuffering: lines.PrintWaiting(static_cast<int64_t>(message.wParam)); break;
      case kPlayerDuration: lines.set_duration(time); break;
      case kPlayerPosition:
        if (time > 0) lines.PrintPosition(time);  // 0 also comes at the end
        break;
      // Closing the window is the user's choice and counts as success.
      case WM_CLOSE: player->Stop(); return true;
      default: DispatchMessageW(&message);
    }
  }
  return played.value_or(false);
}

}  // namespace

bool PlayAddress(const base::ScopedNativeLibrary& playcore, std::string_view url) {
  auto* create_player = playcore.Get<decltype(CreateCorePlayer)>("CreateCorePlayer");
  VideoWindow video_window;
  const HWND window = video_window.handle();
  if (!window) return Fail("There is no window for the player's messages");

  // Declared after the window, so the reference is released before the window that receives the
  // messages goes.
  scoped_refptr<ICorePlayer> player;
  bool played = false;
  if (create_player && SUCCEEDED(create_player(player.Receive(), window))) {
    // Else the player would try a device that fails again and again.
    playcore.Get<decltype(GetPlayerSettings)>("GetPlayerSettings")()->SetRetryLimit(1);
    player->OpenPath(base::SysNativeMBToWide(url).c_str(), nullptr);
    player->Play();
    played = FollowToEnd(player.get(), window);
  } else {
    fputs("The player core can't be loaded\n", stderr);
  }
  return played;
}
