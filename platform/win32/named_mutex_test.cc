#include "platform/win32/named_mutex.h"

#include <gtest/gtest.h>

#include "tests/support/mutex_holder.h"

namespace {

constexpr base::TimeDelta kShort = base::TimeDelta::FromMilliseconds(20);
constexpr base::TimeDelta kLong = base::TimeDelta::FromSeconds(20);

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
  test::MutexHolder holder(L"abandoned");
  NamedMutex mutex(L"abandoned");
  EXPECT_EQ(mutex.Wait(kShort), NamedMutex::kTimedOut);
  EXPECT_EQ(mutex.GetHolder(), holder.id());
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
