/*
 * Plays the splitter's part by hand: a stub gives out set amounts of data, and the test calls the
 * listener itself while the events run on a thread of their own. They collect in one string,
 * compared after that thread has worked off its tasks. A whole wait comes first, then one that is
 * ended midway.
 */
#include "playcore/engine/control/data_wait.h"

#include <gmock/gmock.h>

#include "platform/base/thread.h"
#include "platform/base/waitable_event.h"

namespace playcore {
namespace {

// Has 30, 20 and 50 percent of what it needs, one after the other, and then enough.
class Splitter : public zenmo::Implements<IBufferingControl> {
 public:
  int64_t GetBufferingDuration() override { return 1000; }
  int64_t GetBufferedDuration() override {
    constexpr int64_t kBuffered[] = {300, 200, 500, 1000};
    // Stays at the last entry from the fourth look on.
    return kBuffered[std::min(looks++, 3)];
  }
  int64_t GetTotalDuration() override { return 0; }
  int64_t GetPrebufferDuration() override { return 0; }
  HRESULT SetBufferingDuration(int64_t) override { return S_OK; }
  void SetListener(IBufferingEventListener* new_listener) override { listener = new_listener; }

  IBufferingEventListener* listener = nullptr;
  int looks = 0;
};

TEST(DataWait, TellsItsProgressAndNothingAfterItsEnd) {
  base::Thread thread("Player");
  ASSERT_TRUE(thread.Start());
  // Returns when the task has run. Tasks run in the order of posting, so an empty one makes sure
  // that the earlier ones are done.
  const auto run = [&](base::Closure task) {
    base::WaitableEvent done(false, false);
    thread.task_runner()->PostTask(FROM_HERE, [&] {
      task();
      done.Signal();
    });
    done.Wait();
  };
  std::string events;
  base::WaitableEvent half(false, false);
  const auto splitter = zenmo::Make<Splitter>();
  const auto wait = DataWait::Create(splitter, thread.task_runner(),
                                     {.begin = [&] { return events += "begin ", true; },
                                      .over = [&] { events += "over "; },
                                      .progress =
                                          [&](int64_t percent) {
                                            events += std::to_string(percent) + " ";
                                            if (percent == 50) half.Signal();
                                          }});
  splitter->listener->BufferingStopped();  // each run begins with one
  // 300 of 1000 gives 30. The 200 after it would give 20, but 30 is told again; 500 gives 50.
  splitter->listener->BufferingStarted();
  half.Wait();
  splitter->listener->BufferingStopped();
  run([] {});
  EXPECT_EQ(events, "begin 30 30 50 over ");

  // The splitter of a song that fades out may still be about to tell something.
  splitter->listener->BufferingStarted();
  // End takes the listener away from the splitter. `wait` still holds the object, so this pointer
  // stays good for the late call.
  IBufferingEventListener* const listener = splitter->listener;
  run([&] {
    listener->BufferingStarted();
    wait->End();
  });
  listener->BufferingStarted();
  run([] {});
  EXPECT_EQ(splitter->listener, nullptr);
  // The second begin is from the start before End. The start after it adds nothing, and End itself
  // tells no over.
  EXPECT_EQ(events, "begin 30 30 50 over begin ");
  EXPECT_FALSE(wait->is_waiting());
}

}  // namespace
}  // namespace playcore
