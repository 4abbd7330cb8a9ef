// Plays one file or address, or a short tune: the smallest host of the player core.
#include <fcntl.h>

#include <cstdio>
#include <string_view>

#include "host/address_player.h"
#include "host/descriptor_stream.h"
#include "host/printing_sink.h"
#include "host/tune.h"
#include "host/video_window.h"
#include "platform/base/native_library.h"

constexpr char kUsage[] =
    "Usage: play [FILE | URL]\n"
    "Plays the file or the address, or without one a short tune. A video opens a window.\n"
    "ZENMO_SOUND chooses where the sound goes: alsa, alsa:<device>, file:<path> or null.\n";

namespace {

// Without a path the tune.
bool PlayFile(const base::ScopedNativeLibrary& playcore, const char* path) {
  base::ScopedFD file = path ? base::ScopedFD(open(path, O_RDONLY)) : MakeTune();
  if (!file.is_valid()) {
    perror(path ? path : "tune");
    return false;
  }

  auto* create_player = playcore.Get<decltype(CreatePlayer2)>("CreatePlayer2");
  VideoWindow window;
  PrintingSink sink([&window] { window.Finish(); });
  scoped_refptr<ICorePlayer2> player;
  if (!create_player || FAILED(create_player(player.Receive(), &sink, &window))) {
    fputs("The player core can't be loaded\n", stderr);
    return false;
  }
  sink.set_player(player.get());

  auto stream = zenmo::Make<DescriptorStream>(std::move(file));
  player->OpenStream(stream.get(), nullptr, nullptr);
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
  base::ScopedNativeLibrary playcore(base::OwnModuleFolder().Append(L"playcore.so"));
  const bool is_address = argument.find("://") != argument.npos;
  const bool played = is_address ? PlayAddress(playcore, argument) : PlayFile(playcore, argv[1]);
  playcore.Release();  // it stays loaded: a leak checker would miss its process-wide tables
  return played ? 0 : 1;
}
