#include "playcore/sources/protocols/transport/stop_signal.h"

#include <poll.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

namespace playcore {

StopSignal::StopSignal() : event_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

void StopSignal::Raise() {
  if (!raised_.exchange(true)) eventfd_write(event_.get(), 1);
}

bool StopSignal::WaitFor(int descriptor, short events, base::TimeTicks deadline) const {
  for (;;) {
    const int64_t left = ((deadline - base::TimeTicks::Now()).InMicroseconds() + 999) / 1000;
    pollfd watched[] = {{descriptor, events, 0}, {event_.get(), POLLIN, 0}};
    const int ready = poll(watched, 2, static_cast<int>(std::clamp<int64_t>(left, 0, INT32_MAX)));
    if (ready >= 0) return ready > 0 && !raised_;
    if (errno == EINTR) continue;
    perror("select() failed\n");
    return false;
  }
}

}  // namespace playcore
