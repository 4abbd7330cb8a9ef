// Hears the result of INetwork::StartNatCheck.
#pragma once

#include "nettrans/include/network_config.h"
#include "platform/win32/unknown.h"

struct INatCheckObserver : IUnknown {
  // NT_RC, NT_RP or NT_SYMM, or NT_UNKNOWN when the server doesn't answer, or nobody has
  // told the core its public port yet (INetwork::SetUserInfo). Once, on the thread that drives the
  // commands and without any lock: it may start the next check, but must not wait for a command.
  virtual void OnNatType(zenmo_network::ZNatType type) = 0;

 protected:
  ~INatCheckObserver() = default;
};
