// Something that runs tasks one after the other. A host may implement its own
// and hand it to a library.
#pragma once

#include <string>

#include "platform/base/callback.h"
#include "platform/base/location.h"
#include "platform/base/ref_counted.h"
#include "platform/base/time.h"

namespace base {

// The order of the virtual functions is fixed: they are called across
// libraries.
class SequencedTaskRunner : public RefCountedThreadSafe<SequencedTaskRunner> {
 public:
  // False when the runner has ended; the task is destroyed then.
  virtual bool PostDelayedTask(const tracked_objects::Location& from_here, const Closure& task,
                               TimeDelta delay) = 0;
  virtual bool RunsTasksOnCurrentThread() const = 0;
  // After it nothing runs any more. It may be called twice, and from a task.
  virtual void Stop() = 0;

  bool PostTask(const tracked_objects::Location& from_here, const Closure& task) {
    return PostDelayedTask(from_here, task, TimeDelta());
  }

 protected:
  friend class RefCountedThreadSafe<SequencedTaskRunner>;
  virtual ~SequencedTaskRunner() = default;
};

// A runner on a thread of its own, which starts at once and ends with Stop or
// with the last reference. Null when the thread can't start.
scoped_refptr<SequencedTaskRunner> NewThreadTaskRunner(const std::string& thread_name);

}  // namespace base
