// Plays one file or address, or a short tune: the smallest host of the player core.
//
// PlayFile is all that a host must do: it makes a player with a sink that hears its events
// (printing_sink.h) and a window for video (video_window.h), and hands it the bytes of a song
// (descriptor_stream.h). Addresses take the older player (address_player.h).
//
// These files include each other by their bare names, so that a copy of the folder builds
// anywhere against the installed headers.
#include <fcntl.h>

#include <cstdio>
#include <string_view>

#include "address_player.h"
#include "descriptor_stream.h"
#include "platform/base/encodings.h"
#include "platform/base/native_library.h"
#include "printing_sink.h"
#include "tune.h"
#include "video_window.h"

constexpr char kUsage[] =
    "Usage: play [FILE | URL | D:\\Track01.cda]\n"
    "Plays the file or the address, or without one a short tune. A video opens a window.\n"
    "ZENMO_SOUND chooses where the sound goes: alsa, alsa:<device>, file:<path> or null.\n";

namespace {

// The player reads a disc itself, and all else from a stream of its host. Without a path
// the tune.
bool Open(ICorePlayer2* player, const char* path) {
  if (path && player->OpenDisc(base::FileNameToWide(path).c_str(), nullptr, nullptr)) return true;
  base::ScopedFD file = path ? base::ScopedFD(open(path, O_RDONLY)) : MakeTune();
  if (!file.is_valid()) {
    perror(path ? path : "tune");
    return false;
  }
  player->OpenStream(zenmo::Make<DescriptorStream>(std::move(file)).get(), nullptr, nullptr);
  return true;
}

bool PlayFile(const base::ScopedNativeLibrary& playcore, const char* path) {
  auto* create_player = playcore.Get<decltype(CreatePlayer2)>("CreatePlayer2");
  VideoWindow window;
  PrintingSink sink([&window] { window.Finish(); });
  scoped_refptr<ICorePlayer2> player;
  if (!create_player || FAILED(create_player(player.Receive(), &sink, &window))) {
    fputs("The player core can't be loaded\n", stderr);
    return false;
  }
  sink.set_player(player.get());

  if (!Open(player.get(), path)) return false;
  player->Play();
  if (!window.Serve()) {
    player->Stop();
    return true;
  }
  return sink.WaitForEnd();
}

}  // namespace

int main(int argc, char** argv) {
  const std::string_view argument = argc > 1 ? argv[1] : "";
  if (argument == "--help") {
    fputs(kUsage, stdout);
    return 0;
  }
  // Unloaded at the end, when its players have been released.
  const base::ScopedNativeLibrary playcore(base::OwnModuleFolder().Append(L"playcore.so"));
  const bool is_address = argument.find("://") != argument.npos;
  const bool played = is_address ? PlayAddress(playcore, argument) : PlayFile(playcore, argv[1]);
  return played ? 0 : 1;
}
