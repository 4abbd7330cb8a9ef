// The waits for data of one open: a slow stream's splitter tells when little is left, and
// when there is enough again.
#pragma once

#include <functional>

#include "common/unknown.h"
#include "platform/base/task_runner.h"
#include "platform/base/timer.h"
#include "playcore/include/buffering_control.h"

namespace playcore {

// It belongs to the runner's thread, where its events come. Only the splitter's threads call
// the listener's operations.
class DataWait : public zenmo::Implements<IBufferingEventListener> {
 public:
  struct Events {
    // False when it is too late to wait.
    std::function<bool()> begin;
    std::function<void()> over;
    // 0 to 99 ten times a second, never falling within one wait.
    std::function<void(int64_t percent)> progress;
  };

  static scoped_refptr<DataWait> Create(scoped_refptr<IBufferingControl> splitter,
                                        scoped_refptr<base::SequencedTaskRunner> runner,
                                        Events events);
  DataWait(scoped_refptr<IBufferingControl> splitter,
           scoped_refptr<base::SequencedTaskRunner> runner, Events events)
      : splitter_(std::move(splitter)), runner_(std::move(runner)), events_(std::move(events)) {}

  bool is_waiting() const { return is_waiting_; }
  // Before it is released: no event comes any more, whatever the splitter still tells.
  void End();

  // IBufferingEventListener
  void BufferingStarted() override;
  void BufferingStopped() override;

 private:
  void Begin();
  void Finish();
  void OnTimer();

  scoped_refptr<IBufferingControl> splitter_;  // null after End
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  const Events events_;
  base::Timer timer_;
  bool is_waiting_ = false;
  int64_t highest_percent_ = 0;
};

}  // namespace playcore
