// The brake of the built library on a real thread.
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <thread>

#include "playcore/include/thread_cpu_usage_control.h"
#include "tests/playcore/player_host.h"
#include "tests/support/waiting.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

using test::Eventually;

// Allocates and frees without a pause, so that rests find it with the heap's lock.
class Worker {
 public:
  // Returns when the thread has told its id, so a caller of id() doesn't get 0.
  Worker() { id_.wait(0); }

  DWORD id() const { return id_; }

  // For a waiting thread the file begins with the number of its system call, for a running one
  // with a word, which can't be read as a number. The brake's rest shows as a futex wait.
  bool IsResting() const {
    long call = -1;
    std::ifstream(Path("syscall")) >> call;
    return call == SYS_futex;
  }

  // Asks for two more rounds: the first may have been nearly over when before was read, so the
  // second shows that the thread ran afterwards.
  bool MovesOn(Clock::duration limit) const {
    return Eventually([this, before = rounds_.load()] { return rounds_ > before + 1; }, limit);
  }

  // The percentage of a core that it gets: of all time, and of the time in which it didn't
  // wait for a core. Other tests on the machine cause such waits, the brake doesn't.
  struct Share {
    double of_all;
    double without_waits;
  };
  // Goes on until span has passed without the waits, so it takes longer on a busy machine. With 1
  // s running, 1 s waiting and 5 s in all, a span of 4 s is reached, of_all is 20 and
  // without_waits is 25.
  Share MeasureShare(Clock::duration span) const {
    const Times before = Now();
    Times passed;
    do {
      std::this_thread::sleep_for(50ms);
      passed = Now() - before;
    } while (passed.all - passed.waiting < span);
    return {100.0 * passed.running / passed.all,
            100.0 * passed.running / (passed.all - passed.waiting)};
  }

 private:
  struct Times {
    Clock::duration running, waiting, all;
    Times operator-(const Times& other) const {
      return {running - other.running, waiting - other.waiting, all - other.all};
    }
  };

  std::string Path(const char* file) const {
    return "/proc/self/task/" + std::to_string(id_) + "/" + file;
  }

  Times Now() const {
    int64_t running = 0, waiting = 0;
    // The kernel gives the nanoseconds on a core, then those spent ready but waiting for one.
    std::ifstream(Path("schedstat")) >> running >> waiting;
    return {running * 1ns, waiting * 1ns, Clock::now().time_since_epoch()};
  }

  std::atomic<DWORD> id_{0};
  std::atomic<int64_t> rounds_{0};
  // Declared last, so that it starts when id_ and rounds_ exist, and is stopped and joined before
  // they go.
  std::jthread thread_{[this](std::stop_token stop) {
    id_ = gettid();
    id_.notify_all();
    while (!stop.stop_requested()) {
      // Without volatile, the compiler may drop the pair of new and delete.
      char* volatile block = new char[5000];
      delete[] block;
      ++rounds_;
    }
  }};
};

struct Progress : zenmo::Implements<IWorkProgress> {
  int64_t GetProgress(IThreadCpuUsageControl* control) override {
    control->Start();  // it may call the brake
    return ++calls * 1000;
  }
  std::atomic<int> calls{0};
};

scoped_refptr<IThreadCpuUsageControl> CreateBrake(DWORD thread, int percent = 0) {
  scoped_refptr<IThreadCpuUsageControl> brake;
  test::PlayCore().Get<decltype(CreateThreadCpuUsageControl)>(6)(brake.Receive());
  brake->SetThread(thread);
  brake->SetMaxCpuPercent(percent);
  return brake;
}

TEST(ThreadCpuUsage, HoldsAThreadToItsShare) {
  // 101 is no share of a core, and is expected to work like 25.
  for (auto [limit, share] : {std::pair(101, 25), {50, 50}}) {
    Worker worker;
    const auto brake = CreateBrake(worker.id(), limit);
    brake->Start();
    // A second start must not change the share.
    brake->Start();
    const Worker::Share measured = worker.MeasureShare(4s);
    printf("%.1f to %.1f %% of a core, for a limit of %d %%\n", measured.of_all,
           measured.without_waits, share);
    // The end of a rest doesn't wait for the thread: it may spend its rest waiting for a core.
    EXPECT_LT(measured.of_all, share + 5);
    EXPECT_GT(measured.without_waits, share - 5);
  }
}

TEST(ThreadCpuUsage, LetsAThreadRunAfterTheTimeLimit) {
  Worker worker;
  Progress progress;
  const auto brake = CreateBrake(worker.id());
  brake->SetProgressSource(&progress);
  // The source tells 1000, 2000 and so on, at first below this limit, so the brake must hold.
  // After two calls it is above the limit of 1 that follows, and the thread must get its core
  // back.
  brake->SetLimit(60'000);
  brake->Start();
  ASSERT_TRUE(Eventually([&] { return progress.calls > 1 && worker.IsResting(); }));
  brake->SetLimit(1);
  EXPECT_TRUE(Eventually([&] { return worker.MeasureShare(1s).without_waits > 90; }));
}

TEST(ThreadCpuUsage, AReleaseInTheMiddleOfARestLeavesTheThreadRunning) {
  constexpr int kRounds = 100;
  std::atomic<int> late{0};
  const auto host = [&] {
    Worker worker;
    for (int round = 0; round < kRounds; ++round) {
      auto brake = CreateBrake(worker.id(), 1);  // rests of a second
      brake->Start();
      ASSERT_TRUE(Eventually([&] { return worker.IsResting(); }));
      const Clock::time_point released = Clock::now();
      brake = nullptr;
      ASSERT_TRUE(worker.MovesOn(30s));
      // The release comes soon after a rest began, so a thread that slept out its second would
      // mostly be late. A busy machine may delay some of the 200 rounds of both hosts, hence the
      // bound of 20.
      late += Clock::now() - released > 800ms;
    }
  };
  std::thread second_host(host);
  host();
  second_host.join();
  EXPECT_LT(late, 20);
}

TEST(ThreadCpuUsage, NoTickComesAfterTheReleaseWhicheverThreadWasNamedLast) {
  Worker worker, witness_worker;
  Progress progress, witness;
  const auto start = [](const Worker& worker, Progress* progress) {
    auto brake = CreateBrake(worker.id(), 100);
    brake->SetProgressSource(progress);
    brake->SetLimit(100'000);
    brake->Start();
    return brake;
  };
  const auto other_brake = start(witness_worker, &witness);
  auto brake = start(worker, &progress);
  ASSERT_TRUE(Eventually([&] { return progress.calls > 0; }));
  // Now the thread named last is the one that releases the brake, not the one that was held.
  brake->SetThread(gettid());
  brake = nullptr;
  const int calls = progress.calls;
  // Four more ticks of the witness leave time for a stray tick of the released brake to show.
  ASSERT_TRUE(
      Eventually([&, before = witness.calls.load()] { return witness.calls > before + 3; }));
  EXPECT_EQ(progress.calls, calls);
}

TEST(ThreadCpuUsage, ChangesThePriorityOfItsThreadAndOfNoOther) {
  Worker worker;
  const auto brake = CreateBrake(worker.id());
  for (bool normal : {false, true}) {
    brake->SetNormalPriority(normal);
    EXPECT_EQ(sched_getscheduler(worker.id()), normal ? SCHED_OTHER : SCHED_BATCH);
  }
  const int own_policy = sched_getscheduler(0);
  brake->SetThread(0);
  // Asks for a policy that this thread doesn't have. If the brake took 0 for the calling thread,
  // as the scheduler's functions do, the change would show.
  brake->SetNormalPriority(own_policy != SCHED_OTHER);
  brake->Start();
  EXPECT_EQ(sched_getscheduler(0), own_policy);
}

}  // namespace
