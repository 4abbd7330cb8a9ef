#include "peerhost/process/single_instance_guard.h"

#include <gtest/gtest.h>

#include <optional>
#include <thread>

#include "peerhost/include/channel_win.h"
#include "peerhost/include/service_names.h"
#include "tests/support/mutex_holder.h"
#include "tests/support/waiting.h"

namespace {

constexpr wchar_t kTransfer[] = L"transfer";
constexpr wchar_t kMainForm[] = L"main form";
constexpr wchar_t kDestroy[] = L"destroy";

// Who has a mutex while the new process asks, and what becomes of it.
enum Held { kFree, kKept, kLetGo, kKilled };

TEST(SingleInstanceGuard, DecidesByThreeMutexes) {
  const struct {
    const char* what;
    Held transfer, main_form, destroy;
    bool starts;
    bool other_survives;
  } cases[] = {
      {"nobody else", kFree, kFree, kFree, true, true},
      {"another service", kKept, kFree, kFree, false, true},
      {"it hangs, and the main form stays", kKept, kKept, kFree, true, false},
      {"the main form closes, then the service", kLetGo, kLetGo, kFree, true, true},
      {"the main form stays, the service ends", kLetGo, kKept, kFree, true, true},
      {"the main form crashes, then the service ends", kLetGo, kKilled, kFree, true, true},
      {"destroying takes too long", kKept, kFree, kKept, true, false},
      {"destroying crashes", kKept, kFree, kKilled, true, false},
      {"destroying ends, the service stays", kKept, kFree, kLetGo, false, true},
      {"destroying ends, the service too", kLetGo, kFree, kLetGo, true, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::optional<test::MutexHolder> transfer, main_form, destroy;
    if (c.transfer != kFree) transfer.emplace(kTransfer);
    if (c.main_form != kFree) main_form.emplace(kMainForm);
    if (c.destroy != kFree) destroy.emplace(kDestroy);

    const bool nothing_changes = c.transfer <= kKept && c.main_form <= kKept && c.destroy <= kKept;
    const base::TimeDelta limit = base::TimeDelta::FromMilliseconds(nothing_changes ? 50 : 20'000);
    SingleInstanceGuard guard(kTransfer, kMainForm, kDestroy, {limit, limit, limit});
    std::thread later([&] {
      const auto change = [](Held held, std::optional<test::MutexHolder>& holder) {
        if (held == kLetGo) holder->LetGo();
        if (held == kKilled) holder->Kill();
      };
      // By now the guard waits for one of them.
      if (!nothing_changes) std::this_thread::sleep_for(std::chrono::milliseconds(500));
      change(c.main_form, main_form);
      // Time enough to notice that.
      if (c.main_form > kKept) std::this_thread::sleep_for(std::chrono::milliseconds(500));
      change(c.transfer, transfer);
      change(c.destroy, destroy);
    });
    const base::TimeTicks start = base::TimeTicks::Now();
    EXPECT_EQ(guard.Acquire(), c.starts);
    if (!nothing_changes) {
      EXPECT_LT(base::TimeTicks::Now() - start, limit);
    }
    later.join();
    if (c.transfer == kKept) {
      EXPECT_EQ(transfer->IsRunning(), c.other_survives);
    }
  }
}

TEST(SingleInstanceGuard, GivesWayToAServiceThatHasFollowedTheOneItWaitsFor) {
  constexpr base::TimeDelta kHello = base::TimeDelta::FromSeconds(20);
  const test::MutexHolder main_form(kMainForm);
  test::MutexHolder first(kTransfer);
  const pid_t waiting = fork();
  if (waiting == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // Long enough for a busy machine, which may hold this test up.
    const SingleInstanceGuard::Limits limits{base::TimeDelta::FromSeconds(5), kHello};
    _exit(SingleInstanceGuard(kTransfer, kMainForm, kDestroy, limits).Acquire());
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(500));
  // It mustn't be the one that follows.
  kill(waiting, SIGSTOP);
  waitpid(waiting, nullptr, WUNTRACED);
  first.LetGo();
  NamedMutex next(kTransfer);
  next.Wait(kHello);
  NamedPipeServer hosts(IPC::ChannelWin::PipeName(transfer::ListenChannelName(getpid())));
  kill(waiting, SIGCONT);

  const base::TimeTicks start = base::TimeTicks::Now();
  base::ScopedFD host;
  test::WaitUntil([&] { return (host = hosts.Accept()).is_valid(); });
  EXPECT_EQ(write(host.get(), "hello", 5), 5);
  int status = -1;
  waitpid(waiting, &status, 0);
  EXPECT_EQ(status, 0) << "gives up";
  EXPECT_LT(base::TimeTicks::Now() - start, kHello);
}

TEST(SingleInstanceGuard, KeepsTheTransferMutexUntilItGoes) {
  NamedMutex transfer(kTransfer);
  {
    SingleInstanceGuard guard(kTransfer, kMainForm, kDestroy);
    EXPECT_TRUE(guard.Acquire());
    EXPECT_EQ(transfer.GetHolder(), getpid());
  }
  EXPECT_EQ(transfer.GetHolder(), 0);
}

}  // namespace
