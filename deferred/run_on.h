// Brings work to the runner that it belongs on.
#pragma once

#include "platform/base/task_runner.h"

namespace lyric::internal {

// At once when the caller is there already, else posted. Without a runner the
// task is dropped.
inline void RunOn(const scoped_refptr<base::SequencedTaskRunner>& runner,
                  const tracked_objects::Location& from_here, const base::Closure& task) {
  if (!runner) return;
  if (runner->RunsTasksOnCurrentThread()) {
    task();
  } else {
    runner->PostTask(from_here, task);
  }
}

}  // namespace lyric::internal
