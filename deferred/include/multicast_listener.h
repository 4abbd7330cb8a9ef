// Datagrams through libevent, whose functions this library offers as well, each
// under its own name.
#pragma once

#include "platform/base/native_library.h"

struct event_base;
struct evconnlistener;

// `length` is what recvfrom returned: negative after a failure. Longer
// datagrams are cut to 4096 bytes, behind shorter ones there are zeros.
using multicast_listener_cb = void (*)(evconnlistener* listener, int length, char* data,
                                       void* user_argument);

// A listener of libevent for a UDP socket that the caller has bound and joined
// to its group. The callback runs in the event loop. Flags, enable, disable,
// free, get_fd and get_base mean what they mean for every listener, with two
// limits: the host sets no error callback on it, and once evconnlistener_set_cb
// was called with a null callback, disable and enable leave it silent.
//
// Null when the callback is null or libevent has no memory.
ZENMO_EXPORT evconnlistener* multicast_listener_new(event_base* base, int socket,
                                                    multicast_listener_cb callback,
                                                    void* user_argument, unsigned flags);
