// An alternate stack for signal handlers, so that they can run after a stack overflow.
#pragma once

namespace base {

// Serves the thread that makes it, which also destroys it. It does nothing when the
// thread has such a stack already, or when there is no memory for one.
class SignalStack {
 public:
  SignalStack();
  SignalStack(const SignalStack&) = delete;
  SignalStack& operator=(const SignalStack&) = delete;
  ~SignalStack();

 private:
  void* mapping_ = nullptr;
};

}  // namespace base
