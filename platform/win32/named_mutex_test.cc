#include "platform/win32/named_mutex.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr base::TimeDelta kShort = base::TimeDelta::FromMilliseconds(20);
constexpr base::TimeDelta kLong = base::TimeDelta::FromSeconds(20);

// Another process that takes the mutex.
class Holder {
 public:
  explicit Holder(const wchar_t* name) {
    int ready[2];
    if (pipe(ready) != 0) return;
    id = fork();
    if (id == 0) {
      NamedMutex mutex(name);
      const char obtained = mutex.Wait(kLong) == NamedMutex::kObtained;
      if (write(ready[1], &obtained, 1) == 1) pause();
      _exit(0);
    }
    char obtained = 0;
    EXPECT_EQ(read(ready[0], &obtained, 1), 1);
    EXPECT_EQ(obtained, 1);
    close(ready[0]);
    close(ready[1]);
  }
  void Kill() {
    kill(id, SIGKILL);
    waitpid(id, nullptr, 0);
  }

  pid_t id = -1;
};

TEST(NamedMutex, KeepsOthersOutUntilItIsReleased) {
  NamedMutex first(L"mutex");
  NamedMutex second(L"mutex");
  EXPECT_EQ(second.GetHolder(), 0);
  EXPECT_EQ(first.Wait(kShort), NamedMutex::kObtained);
  second.Release();  // has nothing to let go
  EXPECT_EQ(second.Wait(kShort), NamedMutex::kTimedOut);
  EXPECT_EQ(second.GetHolder(), getpid());
  first.Release();
  EXPECT_EQ(second.Wait(kShort), NamedMutex::kObtained);
}

TEST(NamedMutex, TellsThatItsHolderDied) {
  Holder holder(L"abandoned");
  NamedMutex mutex(L"abandoned");
  EXPECT_EQ(mutex.Wait(kShort), NamedMutex::kTimedOut);
  EXPECT_EQ(mutex.GetHolder(), holder.id);
  holder.Kill();
  EXPECT_EQ(mutex.GetHolder(), 0);
  EXPECT_EQ(mutex.Wait(kShort), NamedMutex::kAbandoned);
  mutex.Release();
  EXPECT_EQ(mutex.Wait(kShort), NamedMutex::kObtained);
}

TEST(NamedMutex, FailsWithoutAPlaceForIt) {
  NamedMutex mutex(L"no such folder/mutex");
  EXPECT_EQ(mutex.Wait(kLong), NamedMutex::kFailed);
  EXPECT_EQ(mutex.GetHolder(), 0);
}

}  // namespace
