#include "platform/base/message_loop.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <memory>
#include <thread>
#include <vector>

#include "platform/base/files.h"
#include "platform/base/thread.h"
#include "platform/base/timer.h"
#include "platform/base/waitable_event.h"

namespace base {
namespace {

TEST(MessageLoop, RunsEveryTaskOnceInItsPostersOrder) {
  constexpr int kPosters = 8;
  constexpr int kTasks = 1000;
  Thread thread("worker");
  ASSERT_TRUE(thread.Start());
  std::array<std::vector<int>, kPosters> seen;
  std::vector<std::thread> posters;
  for (int p = 0; p < kPosters; ++p) {
    posters.emplace_back([&, p, runner = thread.task_runner()] {
      for (int i = 0; i < kTasks; ++i) {
        EXPECT_TRUE(runner->PostTask(FROM_HERE, [&seen, p, i] { seen[p].push_back(i); }));
      }
    });
  }
  for (std::thread& poster : posters) poster.join();
  thread.Stop();
  for (const std::vector<int>& order : seen) {
    ASSERT_EQ(order.size(), static_cast<size_t>(kTasks));
    EXPECT_TRUE(std::is_sorted(order.begin(), order.end()));
  }
}

TEST(MessageLoop, DelayedTasksAreOvertakenAndNeverEarly) {
  MessageLoop loop;
  std::vector<int> order;
  TimeTicks begin = TimeTicks::Now();
  TimeDelta delay = TimeDelta::FromMilliseconds(20);
  loop.PostDelayedTask(
      FROM_HERE,
      [&] {
        order.push_back(3);
        EXPECT_GE(TimeTicks::Now() - begin, delay);
        loop.Quit();
        loop.Quit();
      },
      delay);
  loop.PostDelayedTask(
      FROM_HERE, [&] { order.push_back(2); }, delay / 2);
  loop.PostTask(FROM_HERE, [&] { order.push_back(1); });
  loop.Run();
  EXPECT_EQ(order, (std::vector<int>{1, 2, 3}));
}

TEST(MessageLoop, BelongsToItsThread) {
  EXPECT_EQ(MessageLoop::current(), nullptr);
  MessageLoop loop;
  EXPECT_EQ(MessageLoop::current(), &loop);
  EXPECT_TRUE(loop.task_runner()->RunsTasksOnCurrentThread());
  std::thread([&] {
    EXPECT_EQ(MessageLoop::current(), nullptr);
    EXPECT_FALSE(loop.task_runner()->RunsTasksOnCurrentThread());
  }).join();
}

TEST(MessageLoop, AnEndedLoopRefusesAndDropsTasks) {
  auto held = std::make_shared<int>();
  scoped_refptr<SequencedTaskRunner> runner;
  {
    MessageLoop loop;
    runner = loop.task_runner();
    // What a dropped task holds may itself post.
    std::shared_ptr<int> poster(new int, [runner](int* value) {
      delete value;
      EXPECT_FALSE(runner->PostTask(FROM_HERE, [] {}));
    });
    EXPECT_TRUE(runner->PostDelayedTask(
        FROM_HERE, [held, poster] { FAIL(); }, TimeDelta::FromHours(1)));
  }
  EXPECT_EQ(held.use_count(), 1);
  EXPECT_FALSE(runner->PostTask(FROM_HERE, [held] { FAIL(); }));
  EXPECT_EQ(held.use_count(), 1);
}

TEST(MessageLoop, WatchesDescriptorsAlsoWhenTheProcessCanOpenNoMore) {
  int ends[2];
  ASSERT_EQ(pipe2(ends, O_CLOEXEC), 0);
  rlimit limit;
  getrlimit(RLIMIT_NOFILE, &limit);
  for (rlim_t may_be_open : {limit.rlim_cur, rlim_t{2}}) {
    const rlimit now{may_be_open, limit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &now);
    Thread thread("io");
    ASSERT_TRUE(thread.StartWithOptions({MessageLoop::TYPE_IO}));
    WaitableEvent got_b(true, false);
    std::string text;
    thread.task_runner()->PostTask(FROM_HERE, [&] {
      MessageLoop::current()->WatchFileDescriptor(ends[0], MessageLoop::WATCH_READ, [&](int modes) {
        EXPECT_EQ(modes, MessageLoop::WATCH_READ);
        char c = 0;
        ASSERT_EQ(read(ends[0], &c, 1), 1);
        text.push_back(c);
        if (c == 'b') {
          MessageLoop::current()->StopWatching(ends[0]);
          got_b.Signal();
        }
      });
    });
    // It sleeps by now, most likely, and wakes for a task all the same.
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    thread.task_runner()->PostTask(FROM_HERE, [&] { ASSERT_EQ(write(ends[1], "abc", 3), 3); });
    got_b.Wait();
    thread.Stop();
    EXPECT_EQ(text, "ab");
    char rest;
    EXPECT_EQ(read(ends[0], &rest, 1), 1);
  }
  setrlimit(RLIMIT_NOFILE, &limit);
  close(ends[0]);
  close(ends[1]);
}

TEST(Thread, StopRunsWhatWasPostedBeforeAndDropsWhatIsNotDue) {
  Thread thread("worker");
  EXPECT_EQ(thread.message_loop(), nullptr);
  for (int round = 0; round < 2; ++round) {
    ASSERT_TRUE(thread.Start());
    WaitableEvent running(true, false);
    WaitableEvent go_on(true, false);
    bool second_ran = false;
    auto held = std::make_shared<int>();
    auto runner = thread.task_runner();
    runner->PostTask(FROM_HERE, [&] {
      running.Signal();
      go_on.Wait();
    });
    runner->PostTask(FROM_HERE, [&] { second_ran = true; });
    runner->PostDelayedTask(
        FROM_HERE, [held] { FAIL(); }, TimeDelta::FromHours(1));
    running.Wait();
    std::thread releaser([&] { go_on.Signal(); });
    thread.Stop();
    releaser.join();
    EXPECT_TRUE(second_ran);
    EXPECT_EQ(held.use_count(), 1);
    EXPECT_FALSE(thread.IsRunning());
    EXPECT_FALSE(runner->PostTask(FROM_HERE, [] {}));
  }
}

TEST(Thread, KeepsItsWholeNameAndMayQuitItself) {
  Thread thread("a name of more than fifteen characters");
  ASSERT_TRUE(thread.Start());
  std::string name;
  thread.message_loop()->PostTask(FROM_HERE, [&] {
    name = CurrentThreadName();
    MessageLoop::current()->Quit();
  });
  thread.Stop();
  EXPECT_EQ(name, "a name of more than fifteen characters");
}

TEST(ThreadTaskRunner, NothingRunsAfterStop) {
  for (bool from_itself : {false, true}) {
    SCOPED_TRACE(from_itself);
    auto runner = NewThreadTaskRunner("runner");
    ASSERT_TRUE(runner);
    WaitableEvent stopped(true, false);
    std::atomic<bool> over = false;
    auto after = [&] { EXPECT_FALSE(over.load()); };
    if (from_itself) {
      runner->PostTask(FROM_HERE, [&, raw = runner.get()] {
        raw->PostTask(FROM_HERE, after);
        raw->Stop();
        over = true;
        stopped.Signal();
      });
      stopped.Wait();
    } else {
      for (int i = 0; i < 100; ++i) runner->PostTask(FROM_HERE, after);
      runner->Stop();
      over = true;
    }
    EXPECT_FALSE(runner->PostTask(FROM_HERE, after));
    runner->Stop();
  }
}

TEST(ThreadTaskRunner, TheLastReferenceMayGoOnItsOwnThread) {
  auto runner = NewThreadTaskRunner("runner");
  WaitableEvent gone(true, false);
  auto* raw = runner.get();
  // The task's copy of the reference is the last one.
  WaitableEvent released(true, false);
  raw->PostTask(FROM_HERE, [runner, &released, watcher = std::shared_ptr<void>(nullptr, [&](void*) {
                                                 gone.Signal();
                                               })] { released.Wait(); });
  runner = nullptr;
  released.Signal();
  gone.Wait();
}

TEST(Timer, CallsOnceAWholeDelayAfterItsLastReset) {
  const TimeDelta delay = TimeDelta::FromMilliseconds(30);
  MessageLoop loop;
  Timer timer;
  TimeTicks reset;
  int calls = 0;
  loop.PostDelayedTask(
      FROM_HERE,
      [&] {
        reset = TimeTicks::Now();
        timer.Reset();
      },
      delay / 2);
  timer.StartOnce(FROM_HERE, delay, [&] {
    ++calls;
    EXPECT_GE(TimeTicks::Now() - reset, delay);
    EXPECT_FALSE(timer.IsRunning());
    loop.PostDelayedTask(
        FROM_HERE, [&] { loop.Quit(); }, delay * 2);
  });
  loop.Run();
  EXPECT_EQ(calls, 1);
}

TEST(Timer, RepeatsUntilItIsStoppedAndStartsAgain) {
  MessageLoop loop;
  Timer timer;
  int calls = 0;
  for (int round = 0; round < 2; ++round) {
    timer.Start(FROM_HERE, TimeDelta::FromMilliseconds(1), [&] {
      if (++calls % 3 != 0) return;
      timer.Stop();
      loop.PostDelayedTask(
          FROM_HERE, [&] { loop.Quit(); }, TimeDelta::FromMilliseconds(10));
    });
    EXPECT_TRUE(timer.IsRunning());
    loop.Run();
    EXPECT_FALSE(timer.IsRunning());
  }
  EXPECT_EQ(calls, 6);
}

TEST(Thread, AStoppedRunnerTakesNoNewThreadForItsOwn) {
  Thread thread("first");
  thread.Start();
  const scoped_refptr<SequencedTaskRunner> runner = thread.task_runner();
  thread.Stop();
  std::thread([&] { EXPECT_FALSE(runner->RunsTasksOnCurrentThread()); }).join();
}

TEST(Thread, KnowsTheNameThatSomebodyElseHasGiven) {
  std::thread([] {
    pthread_setname_np(pthread_self(), "the host's");
    EXPECT_EQ(CurrentThreadName(), "the host's");
  }).join();
}

TEST(WaitableEvent, TwoSignalsFreeTwoWaiters) {
  WaitableEvent event(false, false);
  std::atomic<pid_t> ids[2] = {};
  std::vector<std::jthread> waiters;
  for (auto& id : ids) {
    waiters.emplace_back([&] {
      id = gettid();
      EXPECT_TRUE(event.TimedWait(TimeDelta::FromSeconds(20)));
    });
    // Until it sleeps in the event.
    for (int asleep = 0; asleep < 20; std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
      std::string status;
      ReadFileToString(FilePath(L"/proc/self/task/" + std::to_wstring(id) + L"/stat"), &status,
                       4096);
      asleep = status.find(") S ") != status.npos ? asleep + 1 : 0;
    }
  }
  event.Signal();
  event.Signal();
}

}  // namespace
}  // namespace base
