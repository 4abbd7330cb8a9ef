// abrupt_host player|decoder FILE MICROSECONDS: starts on the file, and ends after that
// time without releasing anything.
#include <fcntl.h>
#include <unistd.h>

#include <cstdlib>
#include <string_view>

#include "host/descriptor_stream.h"
#include "platform/base/native_library.h"
#include "playcore/include/core_player.h"
#include "playcore/include/decoder.h"

#ifdef ZENMO_SANITIZED
// What is never released is no leak here, and no thread is waited for.
ZENMO_EXPORT const char* __asan_default_options() { return "detect_leaks=0"; }
ZENMO_EXPORT const char* __tsan_default_options() {
  return "report_thread_leaks=0:atexit_sleep_ms=20";
}
#endif

int main(int argc, char** argv) {
  if (argc != 4) return 2;
  setenv("ZENMO_SOUND", "null", 1);
  // The end of a real host takes its time, after the library's own clean-up.
  std::atexit([] { usleep(20'000); });
  const auto* library =
      new base::ScopedNativeLibrary(base::OwnModuleFolder().Append(L"playcore.so"));
  if (argv[1] == std::string_view("player")) {
    ICorePlayer2* player = nullptr;
    library->Get<decltype(CreatePlayer2)>("CreatePlayer2")(&player, nullptr, nullptr);
    player->OpenStream(zenmo::Make<DescriptorStream>(base::ScopedFD(open(argv[2], O_RDONLY))).get(),
                       nullptr, nullptr);
    player->Play();
  } else {
    IDecoderEx* decoder = nullptr;
    library->Get<decltype(CreateDecoderEx)>("CreateDecoderEx")(&decoder);
    if (!decoder->Open(base::FilePath::FromUTF8(argv[2]).value().c_str())) return 1;
  }
  usleep(std::atoi(argv[3]));
  return 0;
}
