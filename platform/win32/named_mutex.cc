#include "platform/win32/named_mutex.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <string>
#include <thread>

#include "platform/base/numbers.h"
#include "platform/base/path_service.h"

namespace {

constexpr std::chrono::milliseconds kBetweenTries{10};

pid_t ReadProcessId(int file) {
  char text[16];
  const int64_t length = base::ReadFullyAt(file, text, sizeof(text), 0);
  int id = 0;
  return length > 0 && base::StringToInt(std::string_view(text, length), &id) && id > 0 ? id : 0;
}

// When it fails, nobody can name the holder; the lock holds all the same.
void WriteProcessId(int file, const std::string& id) {
  [[maybe_unused]] const bool written =
      ftruncate(file, 0) == 0 && pwrite(file, id.data(), id.size(), 0) >= 0;
}

}  // namespace

NamedMutex::NamedMutex(std::wstring_view name) {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_RUNTIME, &folder)) return;
  // A child that inherited it would keep the lock.
  file_.reset(open(folder.Append(name).AsUTF8().c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
}

NamedMutex::WaitResult NamedMutex::Wait(base::TimeDelta limit) {
  const base::TimeTicks end = base::TimeTicks::Now() + limit;
  while (!TryLock()) {
    if (errno != EWOULDBLOCK) return kFailed;
    if (base::TimeTicks::Now() >= end) return kTimedOut;
    std::this_thread::sleep_for(kBetweenTries);
  }
  held_ = true;
  const bool abandoned = ReadProcessId(file_.get()) != 0;
  WriteProcessId(file_.get(), std::to_string(getpid()));
  return abandoned ? kAbandoned : kObtained;
}

void NamedMutex::Release() {
  if (!held_) return;
  held_ = false;
  WriteProcessId(file_.get(), "");
  flock(file_.get(), LOCK_UN);
}

pid_t NamedMutex::GetHolder() {
  if (held_) return getpid();
  if (TryLock()) {
    // What the file may still say is of a process that has gone.
    flock(file_.get(), LOCK_UN);
    return 0;
  }
  return ReadProcessId(file_.get());
}

bool NamedMutex::TryLock() { return flock(file_.get(), LOCK_EX | LOCK_NB) == 0; }
