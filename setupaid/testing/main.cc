// Plays the programs that the plug-in meets. It makes the file READY once it can be found.
//
//   setupaid_stand_in READY idle
//   setupaid_stand_in READY player TITLE   closes its windows when asked to quit, then saves
//   setupaid_stand_in READY viewer FILE    writes "<dwData>:<data>" of a WM_COPYDATA there
//   setupaid_stand_in FILE installer URL   starts a download, and ends without the unload message
#include <sys/prctl.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <string>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/shared/include/named_window.h"
#include "setupaid/testing/installer.h"

namespace {

const char* viewer_file;

LRESULT ViewerProcedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  if (message != WM_COPYDATA) return DefWindowProcW(window, message, wparam, lparam);
  const auto* data = reinterpret_cast<const COPYDATASTRUCT*>(lparam);
  return base::ReplaceFile(base::FilePath::FromUTF8(viewer_file),
                           std::to_string(data->dwData) + ":" +
                               std::string(static_cast<const char*>(data->lpData), data->cbData));
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 3) return 2;
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  const std::string role = argv[2];
  if (role == "installer" && argc == 4) {
    test::Installer installer;
    installer.Call("k25", {argv[3], argv[1]});
    std::exit(0);
  }
  HWND window = nullptr;
  HWND listener = nullptr;
  if (role == "player" && argc == 4) {
    window = CreateNamedWindow(L"zenmo_ui", base::UTF8ToWide(argv[3]).c_str(), 0, 0, 9, 9, nullptr);
    listener = CreateMessageOnlyWindow(L"TaskListener", L"ZENMO Kelo", nullptr);
  } else if (role == "viewer" && argc == 4) {
    viewer_file = argv[3];
    window = CreateNamedWindow(L"TfrmMain", L"Zenmo统计数据查看", 0, 0, 9, 9, &ViewerProcedure);
  }
  base::ReplaceFile(base::FilePath::FromUTF8(argv[1]), "");

  MSG got;
  while (GetMessageW(&got, nullptr, 0, 0)) {
    if (got.hwnd == listener && got.message == 0x8002 && got.wParam == 1 && got.lParam == 0) break;
    DispatchMessageW(&got);
  }
  DestroyWindow(window);
  DestroyWindow(listener);
  std::this_thread::sleep_for(std::chrono::milliseconds(300));
  return 0;
}
