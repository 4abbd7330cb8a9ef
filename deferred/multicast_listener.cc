#include "deferred/include/multicast_listener.h"

#include <event2/listener.h>
#include <event2/thread.h>
#include <sys/socket.h>

#include <map>
#include <mutex>

namespace {

// The callbacks by listener. An entry stays when its listener is freed, until
// another one gets the same address.
std::mutex callbacks_lock;
std::map<evconnlistener*, multicast_listener_cb> callbacks;

multicast_listener_cb CallbackOf(evconnlistener* listener) {
  std::lock_guard hold(callbacks_lock);
  return callbacks[listener];
}

void NoConnection(evconnlistener*, evutil_socket_t, sockaddr*, int, void*) {}

// libevent tries to accept a connection whenever the socket is readable. On a
// datagram socket that fails, and it comes here.
void ReadDatagram(evconnlistener* listener, void* user_argument) {
  char data[4096] = {};
  ssize_t length =
      recvfrom(evconnlistener_get_fd(listener), data, sizeof(data), 0, nullptr, nullptr);
  CallbackOf(listener)(listener, static_cast<int>(length), data, user_argument);
}

}  // namespace

evconnlistener* multicast_listener_new(event_base* base, int socket, multicast_listener_cb callback,
                                       void* user_argument, unsigned flags) {
  if (!callback) return nullptr;
  evconnlistener* listener =
      evconnlistener_new(base, NoConnection, user_argument, flags, 0, socket);
  if (!listener) return nullptr;
  {
    std::lock_guard hold(callbacks_lock);
    callbacks[listener] = callback;
  }
  evconnlistener_set_error_cb(listener, ReadDatagram);
  return listener;
}

// The name under which hosts make libevent safe for threads.
ZENMO_EXPORT int evthread_use_windows_threads() { return evthread_use_pthreads(); }
