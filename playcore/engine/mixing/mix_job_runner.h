// Runs the jobs of one mix stream, one at a time, on the thread "MixStream", and
// tells the host of them there.
#pragma once

#include <atomic>
#include <memory>

#include "platform/base/lock.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/engine/mixing/mix_job.h"
#include "playcore/engine/thread_owner_guard.h"

namespace playcore {

// Any thread may call, also the runner's own from inside an event.
class MixJobRunner {
 public:
  // Waits for the runner's thread to end. On that thread itself it leaves the waiting
  // to another one.
  static void Destroy(std::unique_ptr<MixJobRunner> runner);

  // Cancels the job before. False when the thread can't start.
  bool Run(const MixRequest& request);
  // From now on no event of the job begins. False before the first job.
  bool Cancel();

 private:
  class WriterEvents;

  // On the thread.
  void StartJob(int number, const MixRequest& request);
  void TellProgress(int number, float progress);
  void EndJob(int number, void (IMixStreamEvents::*event)());
  bool IsWanted(int number) const { return job_ && number == wanted_job_; }

  ThreadOwnerGuard guard_;
  base::Lock lock_;  // for `tasks_`, and so that tasks are posted in the order of their numbers
  scoped_refptr<base::SequencedTaskRunner> tasks_;  // null until the thread runs
  std::atomic<int> wanted_job_{0};                  // each Run and each Cancel counts it up

  std::unique_ptr<MixJob> job_;  // the thread's own
  SETranslatedThread thread_{"MixStream"};
};

}  // namespace playcore
