/*
 * Lists the running processes from /proc and ends them through pidfds, which stay with one process
 * even if its number is given out again. KillProcesses narrows a snapshot by file name, opens each
 * match, and only then checks its owner and full path. Waiting and killing both go through the
 * descriptor that a Process owns.
 */
#include "platform/win32/processes.h"

#include <poll.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <filesystem>

#include "platform/base/numbers.h"
#include "platform/base/path_service.h"

namespace {

// Empty for zombies and the kernel's threads, which have neither program nor arguments.
std::string ProgramOf(const base::FilePath& process) {
  std::error_code error;
  std::string text = std::filesystem::read_symlink(process.Append(L"exe").AsUTF8(), error);
  if (!error) return std::string(base::WithoutDeletedMark(text));
  // Reading the link of another user's process is usually refused, while cmdline stays readable.
  // Its arguments are divided by zero bytes, so the first one ends at the first of them.
  base::ReadFileToString(process.Append(L"cmdline"), &text);
  return text.substr(0, text.find('\0'));
}

}  // namespace

std::vector<ProcessEntry> TakeProcessSnapshot() {
  std::vector<ProcessEntry> entries;
  base::FileEnumerator folders(base::FilePath(L"/proc"), false, base::FileEnumerator::DIRECTORIES);
  for (base::FilePath folder; !(folder = folders.Next()).empty();) {
    int id;
    // /proc also has folders that aren't processes, such as sys; their names aren't numbers.
    if (!base::StringToInt(folder.BaseName().value(), &id)) continue;
    const base::FilePath program = base::FilePath::FromUTF8(ProgramOf(folder));
    if (!program.empty()) entries.push_back({id, program.BaseName().value()});
  }
  std::ranges::sort(entries, {}, &ProcessEntry::id);
  return entries;
}

void KillProcesses(const base::FilePath& program) {
  for (const ProcessEntry& entry : TakeProcessSnapshot()) {
    if (entry.name != program.BaseName().value()) continue;
    // What holds after the opening is true of that very process, or it can't be killed any more.
    const std::optional<Process> process = Process::Open(entry.id);
    const base::FilePath folder(L"/proc/" + std::to_wstring(entry.id));
    struct stat status;
    if (process && stat(folder.AsUTF8().c_str(), &status) == 0 && status.st_uid == geteuid() &&
        ProgramOf(folder) == program.AsUTF8()) {
      process->Terminate();
    }
  }
}

std::optional<Process> Process::Open(pid_t id) {
  base::ScopedFD pidfd(static_cast<int>(syscall(SYS_pidfd_open, id, 0)));
  if (!pidfd.is_valid()) return std::nullopt;
  return Process(std::move(pidfd));
}

bool Process::Wait(std::optional<base::TimeDelta> limit) const {
  const base::TimeTicks start = base::TimeTicks::Now();
  for (;;) {
    int64_t timeout_ms = -1;
    if (limit) {
      const base::TimeDelta left = *limit - (base::TimeTicks::Now() - start);
      // Rounds up, so 1500 µs become 2 ms, and a last microsecond becomes 1 ms and not 0. A limit
      // that has passed gives 0, which still polls once.
      timeout_ms = std::clamp<int64_t>((left.InMicroseconds() + 999) / 1000, 0, INT_MAX);
    }
    pollfd end = {.fd = pidfd_.get(), .events = POLLIN, .revents = 0};
    if (poll(&end, 1, static_cast<int>(timeout_ms)) > 0) return true;
    // A poll that a signal interrupts, or one capped at INT_MAX, goes round again with the time
    // that is left.
    if (timeout_ms == 0) return false;
  }
}

bool Process::Terminate() const {
  return syscall(SYS_pidfd_send_signal, pidfd_.get(), SIGKILL, nullptr, 0) == 0;
}
