// abrupt_network_host pool|url URL FOLDER: fetches the URL again and again by one of the two
// stacks, and ends in the midst of it without releasing anything.
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <string_view>

#include "nettrans/include/nettrans.h"
#include "platform/base/native_library.h"
#include "platform/base/path_service.h"

#ifdef ZENMO_SANITIZED
// What is never released is no leak here, and no thread is waited for.
ZENMO_EXPORT const char* __asan_default_options() { return "detect_leaks=0"; }
ZENMO_EXPORT const char* __tsan_default_options() {
  return "report_thread_leaks=0:atexit_sleep_ms=20";
}
#endif

namespace {

INetwork* network = nullptr;
std::atomic<int> answers{0};

void FetchAgainAndAgain(const char* url) {
  network->NonblockingCUrlGet(url, 0, {}, [url](auto, int32_t status, auto, auto) {
    if (status != 200) _exit(1);
    ++answers;
    FetchAgainAndAgain(url);
  });
}

void WaitForAnotherAnswer() {
  for (const int before = answers; answers == before;) usleep(1000);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 4) return 2;
  // The end of a real host takes its time, after the clean-up of the libraries that it loaded.
  std::atexit([] {
    for (int i = 0; i < 2; ++i) WaitForAnotherAnswer();
  });
  const auto* library =
      new base::ScopedNativeLibrary(base::OwnModuleFolder().Append(L"nettrans.so"));
  library->Get<decltype(CreateNetworkInstance)>("CreateNetworkInstance")(&network);
  network->SetConfig({.workDir = base::FilePath::FromUTF8(argv[3]).value(),
                      .port = 27000,
                      .enableBaselibHttpLibrary = argv[1] == std::string_view("url")});
  network->Start();
  while (!network->IsStarted()) usleep(1000);
  FetchAgainAndAgain(argv[2]);
  WaitForAnotherAnswer();
  return 0;
}
