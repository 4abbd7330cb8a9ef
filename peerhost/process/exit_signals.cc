#include "peerhost/process/exit_signals.h"

#include <signal.h>

ExitSignals::ExitSignals(void (*end)()) {
  sigset_t signals;
  sigemptyset(&signals);
  for (int number : {SIGTERM, SIGINT, SIGHUP}) sigaddset(&signals, number);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  thread_ = std::thread([this, signals, end] {
    int number;
    while (sigwait(&signals, &number) == 0 && !done_) end();
  });
}

ExitSignals::~ExitSignals() {
  done_ = true;
  pthread_kill(thread_.native_handle(), SIGTERM);
  thread_.join();
}
