// A thread whose processor faults are thrown as StructuredException: for all
// work on foreign bytes. Its tasks catch what they can recover from; a fault
// that nobody catches ends the process.
#pragma once

#include "platform/base/thread.h"

namespace playcore {

class SETranslatedThread : public base::Thread {
 public:
  using Thread::Thread;
  ~SETranslatedThread() override { Stop(); }

 protected:
  void Init() override;
  void CleanUp() override;

 private:
  bool translated_before_ = false;
};

}  // namespace playcore
