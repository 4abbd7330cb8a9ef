#include "platform/win32/kill_processes.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <climits>
#include <string>

#include "platform/base/files.h"
#include "platform/base/path_service.h"

namespace {

bool IsOwnRunOf(const base::ScopedFD& process, const std::string& program) {
  struct stat status;
  if (fstat(process.get(), &status) != 0 || status.st_uid != geteuid()) return false;
  char target[PATH_MAX];
  const ssize_t length = readlinkat(process.get(), "exe", target, sizeof(target));
  if (length < 0) return false;
  const std::string_view file(target, length);
  return base::WithoutDeletedMark(file) == program;
}

}  // namespace

void KillProcesses(const base::FilePath& program) {
  base::FileEnumerator folders(base::FilePath(L"/proc"), false, base::FileEnumerator::DIRECTORIES);
  for (base::FilePath folder = folders.Next(); !folder.empty(); folder = folders.Next()) {
    // The open folder stands for one process, even when another gets its id meanwhile.
    const base::ScopedFD process(
        open(folder.AsUTF8().c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (process.is_valid() && IsOwnRunOf(process, program.AsUTF8())) {
      syscall(SYS_pidfd_send_signal, process.get(), SIGKILL, nullptr, 0);
    }
  }
}
