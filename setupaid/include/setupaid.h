// setupaid.so: what an installer's script calls to stop the player, run programs, check
// files and send reports.
//
// The exports "k00" to "k34" are all of the type SetupAidExport, and are called on one
// thread. Each pops its arguments from the installer's stack, where the first lies on top, also
// when it fails, and pushes its results, the last on top. Numbers travel as text. A number in
// brackets is the size of the buffer that a text is cut to; a path has 260. "ok" is 1 or 0.
//
//        pops                     pushes
//   k00                                         Comes first; only its parameters count.
//   k01                           1, MAC list
//   k02                           1, new GUID
//   k03  wait, second wait        status        Asks the player to quit, else kills it: see
//                                               kPlayerWindowClass.
//   k04  path                     version       8205 for 8.2.5; 0 without a version note.
//   k05  path                     ok, version text
//   k06  command (4096), wait     status, code  Runs a program and waits.
//   k07  command (4096)           handle or 0   Starts a program.
//   k08  handle, wait             status, code  Waits for it, and closes the handle.
//   k09  name (128)               ok            Does another process of that name run?
//   k10  name (128)               ok            Kills the first; 1 also when it may not.
//   k11  path                     ok            Puts a program into the desktop's menu.
//   k12  path                     ok            Takes it out, while the file still exists.
//   k13  path                     0             No taskbar to pin to,
//   k14  path                     0             or to unpin from.
//   k15  name, path               0             No firewall to allow a program in,
//   k16  path                     0             or to forbid it in.
//   k17  path                     ok            Is it writable, and used by nobody?
//   k18  path                     0             No file needs patching for this system.
//   k19  path                     ok            Code page 936 to UTF-16LE with its mark.
//   k20  path                     ok            Code page 936 to UTF-8.
//   k21  path, CRC-32 in decimal  ok            Has the file that checksum?
//   k22  INI path                 ok, text      The lines of [SetupLog], joined by "|".
//   k23  INI path                 ok, text      The same, URL-encoded.
//   k24  INI path, section        ok            Of 100 lines or more, keeps the last 51.
//   k25  URL (2048), path         started       Downloads on a thread of its own.
//   k26  folder, channel, version               Fields of the reports; the last two have 7
//   k27  GUID (64)                              characters at most. zenmo_kelo/install.ini
//   k28  install type                           is looked for in the folder.
//   k29  type, state              started       Statistics request.
//   k30  type                     started       Encrypted install report.
//   k31  id, sub                  started       Log request.
//   k32  id                       started       Link request.
//   k33                           started       Lifecycle report.
//   k34  type                     started       k29 with state 2 once an earlier request has
//                                               found an Internet cafe's software, else 1.
//
// Waits are milliseconds, -1 for no limit. A command is split at blanks outside double
// quotes, and \" is a quote; no shell sees it. "a.exe" names the program "a". An exit code is
// 128 plus the signal that ended the program, and -1 when the status tells an error. A request
// that lacks a setting names it on standard error and pushes 0.
//
// The reports read install.ini, which the installer writes:
//
//   [Install]
//   InstallTime=2026/12/27 10:00:00       both are sent; the present time where one is missing
//   NewInstallTime=2026/12/27 10:00:00
//   [Debug]
//   Enable=1                              shows each request: see kViewerWindowClass
#pragma once

#include <cstdint>

namespace setupaid {

// k03 finds the player by two windows, which it makes as platform/shared/include/named_window.h
// tells. The second gets kQuitRequest, posted with wParam 1. The process that has the first may
// then take the first wait to end.
//
// Without the first window the program "zenmo_kelo" is killed at once. So it is when player and
// installer run as different users, or with different XDG_RUNTIME_DIR: they can't see each other.
inline constexpr wchar_t kPlayerWindowClass[] = L"zenmo_ui";  // CreateNamedWindow, with
inline constexpr const wchar_t* kPlayerWindowTitles[] = {L"Orvex Kelo", L"ZENMO Kelo"};  // either
inline constexpr wchar_t kListenerWindowClass[] = L"TaskListener";  // CreateMessageOnlyWindow
inline constexpr wchar_t kListenerWindowTitle[] = L"ZENMO Kelo";
inline constexpr uint32_t kQuitRequest = 0x8002;

// Who tests an installer makes this window by CreateNamedWindow, and gets the URL of each request
// as a ViewedUrl by WM_COPYDATA.
inline constexpr wchar_t kViewerWindowClass[] = L"TfrmMain";
inline constexpr wchar_t kViewerWindowTitle[] = L"Zenmo统计数据查看";
inline constexpr uintptr_t kViewedUrlTag = 3;  // dwData
struct ViewedUrl {
  uint32_t length;
  char16_t units[4000];
};
static_assert(sizeof(ViewedUrl) == 8004);

// From calloc, with room for string_size characters; whoever pops it calls free.
struct StackEntry {
  StackEntry* next;
  wchar_t text[1];
};

// The installer sends this before it unloads the library. The callback returns when all
// downloads and requests have ended, and the library is then as if freshly loaded.
inline constexpr int kUnloadMessage = 0;
using PluginCallback = int(int message);

struct ExtraParameters {
  void* unused[3];
  // `module` is the library's handle, as dlopen gives it.
  int (*register_callback)(void* module, PluginCallback* callback);
};

using SetupAidExport = void(void* window, int string_size, wchar_t* variables,
                            StackEntry** stack_top, ExtraParameters* extra);

// A status is (error << 16) | wait result.
inline constexpr int kStatusEnded = 0;
inline constexpr int kStatusTimeout = 258;
inline constexpr int kStatusNoSuchProgram = 2 << 16 | 0xFFFF;
inline constexpr int kStatusCannotStart = 5 << 16 | 0xFFFF;
inline constexpr int kStatusBadHandle = 6 << 16 | 0xFFFF;

// The exit code of a program that still runs.
inline constexpr int kStillActive = 259;

}  // namespace setupaid
