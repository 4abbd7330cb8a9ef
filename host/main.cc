// Plays one file or address, or a short tune: the smallest host of the player core.
#include <fcntl.h>

#include <cstdio>
#include <string_view>

#include "host/address_player.h"
#include "host/descriptor_stream.h"
#include "host/printing_sink.h"
#include "host/tune.h"
#include "platform/base/native_library.h"

constexpr char kUsage[] =
    "Usage: play [FILE | URL]\n"
    "Plays the file or the address, or without one a short tune.\n"
    "ZENMO_SOUND chooses where the sound goes: alsa, alsa:<device>, file:<path> or null.\n";

int main(int argc, char** argv) {
  if (argc > 1 && argv[1] == std::string_view("--help")) {
    fputs(kUsage, stdout);
    return 0;
  }
  if (argc > 1 && std::string_view(argv[1]).find("://") != std::string_view::npos) {
    return PlayAddress(argv[1]) ? 0 : 1;
  }
  base::ScopedFD file = argc > 1 ? base::ScopedFD(open(argv[1], O_RDONLY)) : MakeTune();
  if (!file.is_valid()) {
    perror(argc > 1 ? argv[1] : "tune");
    return 1;
  }

  base::ScopedNativeLibrary playcore(base::OwnModuleFolder().Append(L"playcore.so"));
  auto* create_player = playcore.Get<decltype(CreatePlayer2)>("CreatePlayer2");
  PrintingSink sink;
  scoped_refptr<ICorePlayer2> player;
  if (!create_player || FAILED(create_player(player.Receive(), &sink, nullptr))) {
    fputs("The player core can't be loaded\n", stderr);
    return 1;
  }
  sink.set_player(player.get());

  auto stream = zenmo::Make<DescriptorStream>(std::move(file));
  player->OpenStream(stream.get(), nullptr, nullptr);
  player->Play();
  return sink.WaitForEnd() ? 0 : 1;
}
