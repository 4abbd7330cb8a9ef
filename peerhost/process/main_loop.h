// The loop of the service's main thread, which runs until something ends the service.
#pragma once

#include "platform/base/message_loop.h"

// One at a time.
class MainLoop {
 public:
  MainLoop();
  MainLoop(const MainLoop&) = delete;
  MainLoop& operator=(const MainLoop&) = delete;
  ~MainLoop();

  void Run() { loop_.Run(); }

 private:
  base::MessageLoopForUI loop_{base::MessageLoop::TYPE_UI};
};

// Lets the main loop end. Without one, there is nothing to tidy up and the process
// ends at once. From any thread, any number of times.
void PostExitTask();
