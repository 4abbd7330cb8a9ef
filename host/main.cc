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
#include <filesystem>
#include <string>

#include "address_player.h"
#include "descriptor_stream.h"
#include "platform/base/encodings.h"
#include "platform/base/native_library.h"
#include "platform/base/strings.h"
#include "printing_sink.h"
#include "tune.h"
#include "video_window.h"

constexpr char kUsage[] =
    "Usage: play [FILE | URL | D:\\Track01.cda]\n"
    "Plays one file or address, or without one a short tune. A video opens a window.\n"
    "ZENMO_SOUND chooses where the sound goes: alsa, alsa:<device>, file:<path> or null.\n";

namespace {

// Why this player doesn't take what seems to be music; null for all else.
const char* WhyNot(const std::string& name) {
  if (base::EqualsIgnoreCase(name.substr(0, 8), "https://")) {
    return "The player opens no https:// address";
  }
  std::error_code error;
  if (std::filesystem::is_directory(name, error)) return "This is a folder: name a song in it";
  const std::string extension = std::filesystem::path(name).extension();
  if (base::EqualsIgnoreCase(extension, ".cue")) {
    return "This is a cue sheet: name the file with its sound";
  }
  for (const char* archive : {".zip", ".rar", ".7z", ".gz"}) {
    if (base::EqualsIgnoreCase(extension, archive)) return "This is an archive: unpack its songs";
  }
  return nullptr;
}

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
  const std::string argument = argc > 1 ? argv[1] : "";
  if (argument == "--help" || argument == "-h") {
    fputs(kUsage, stdout);
    return 0;
  }
  const char* const refusal = argc > 2 ? "One song at a time, please" : WhyNot(argument);
  if (refusal) {
    fprintf(stderr, "%s\n\n%s", refusal, kUsage);
    return 2;
  }
  // Unloaded at the end, when its players have been released.
  const base::ScopedNativeLibrary playcore(base::OwnModuleFolder().Append(L"playcore.so"));
  const bool is_address = argument.find("://") != argument.npos;
  const bool played = is_address ? PlayAddress(playcore, argument) : PlayFile(playcore, argv[1]);
  return played ? 0 : 1;
}
