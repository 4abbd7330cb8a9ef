// Sees to it that a user has one transfer service.
//
//   transfer mutex   main form       destroy         this process
//   free             -               -               is the service
//   taken            taken           -               waits 10 s for the other service to end: its
//                                                    player may be closing. Then gives up if that
//                                                    says hello to a host within 2 s, else ends it
//   taken            free            taken           waits 5 s for it to be let go, else ends the
//                                                    other service
//   taken            free            free            gives up
//
// An ended service frees the transfer mutex. While it is taken, the other two are looked at again.
#pragma once

#include "platform/win32/named_mutex.h"

// On the main thread, before there are others.
class SingleInstanceGuard {
 public:
  struct Limits {
    base::TimeDelta main_form = base::TimeDelta::FromSeconds(10);
    base::TimeDelta hello = base::TimeDelta::FromSeconds(2);
    base::TimeDelta destroy = base::TimeDelta::FromSeconds(5);
  };

  SingleInstanceGuard(const wchar_t* transfer, const wchar_t* main_form, const wchar_t* destroy)
      : SingleInstanceGuard(transfer, main_form, destroy, Limits()) {}
  SingleInstanceGuard(const wchar_t* transfer, const wchar_t* main_form, const wchar_t* destroy,
                      Limits limits)
      : limits_(limits), transfer_(transfer), destroy_(destroy), main_form_(main_form) {}

  // True when this process may run as the service. It then has the transfer mutex
  // until the guard goes. A mutex that can't be made keeps nobody from running.
  bool Acquire();

 private:
  bool WaitForTransfer(base::TimeDelta limit);
  void KillOtherInstance(pid_t other);

  const Limits limits_;
  // Let go from the last to the first.
  NamedMutex transfer_;
  NamedMutex destroy_;
  NamedMutex main_form_;
};
