#include "setupaid/processes/process_control.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <utility>

#include "common/data_folder.h"
#include "platform/base/native_library.h"
#include "platform/base/strings.h"
#include "platform/shared/include/named_window.h"
#include "platform/win32/processes.h"
#include "setupaid/include/setupaid.h"

namespace setupaid {
namespace {

constexpr std::wstring_view kPlayerProgram = L"zenmo_kelo.exe";

bool NameMatches(std::wstring_view wanted, std::wstring_view program) {
  return base::EqualsIgnoreCase(program, wanted) ||
         base::EqualsIgnoreCase(program, base::ModuleFileName(wanted));
}

// The player maps this record, and gives its two numbers their meaning.
void ResetDaemonState() {
  constexpr off_t kRecordSize = 176;
  constexpr uint32_t kStateToReset = 9;
  constexpr off_t kResetOffset = 164;
  constexpr uint32_t kResetValue = 300;

  const base::ScopedFD file(
      open(GetDataFolder(L"deamon.dat").AsUTF8().c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666));
  struct stat status;
  if (!file.is_valid() || fstat(file.get(), &status) != 0) return;
  if (status.st_size < kRecordSize && ftruncate(file.get(), kRecordSize) != 0) return;
  uint32_t state = 0;
  base::ReadFullyAt(file.get(), &state, sizeof(state), 0);
  if (state == kStateToReset && lseek(file.get(), kResetOffset, SEEK_SET) == kResetOffset) {
    base::WriteFully(file.get(), &kResetValue, sizeof(kResetValue));
  }
}

std::optional<Process> OpenPlayer() {
  for (const wchar_t* title : kPlayerWindowTitles) {
    const ScopedRemoteWindow window(
        FindRemoteWindow(WindowKind::kTopLevel, kPlayerWindowClass, title));
    if (window) return Process::Open(GetRemoteProcessId(window.get()));
  }
  return std::nullopt;
}

void PostQuitRequest() {
  const ScopedRemoteWindow listener(
      FindRemoteWindow(WindowKind::kMessageOnly, kListenerWindowClass, kListenerWindowTitle));
  if (listener) PostRemoteMessage(listener.get(), kQuitRequest, 1, 0);
}

int WaitFor(const std::optional<Process>& process, WaitLimit limit) {
  if (!process) return kStatusBadHandle;
  return process->Wait(limit) ? kStatusEnded : kStatusTimeout;
}

}  // namespace

std::optional<pid_t> FindProcess(std::wstring_view name) {
  for (const ProcessEntry& entry : TakeProcessSnapshot()) {
    if (entry.id != getpid() && NameMatches(name, entry.name)) return entry.id;
  }
  return std::nullopt;
}

bool ProcessControl::KillProcess(std::wstring_view name) {
  const std::optional<pid_t> id = FindProcess(name);
  if (!id) return false;
  const std::optional<Process> process = Process::Open(*id);
  if (process && process->Terminate() && NameMatches(kPlayerProgram, name) &&
      !std::exchange(daemon_state_was_reset_, true)) {
    ResetDaemonState();
  }
  return true;
}

int ProcessControl::QuitRunningPlayer(WaitLimit first_wait, WaitLimit second_wait) {
  // Before the request: a player may close its windows at once, and go on saving.
  const std::optional<Process> player = OpenPlayer();
  PostQuitRequest();
  if (WaitFor(player, first_wait) == kStatusEnded) return kStatusEnded;
  KillProcess(kPlayerProgram);
  return WaitFor(player, second_wait);
}

}  // namespace setupaid
