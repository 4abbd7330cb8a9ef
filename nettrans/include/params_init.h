// What the network core must know before its objects are made.
#pragma once

#include "platform/win32/unknown.h"

// Set once, from one thread. Objects that exist already don't hear of it.
struct IParamsInit : IUnknown {
  virtual void SetClientVersion(int32_t version) = 0;
  // E_POINTER for null, which keeps the id.
  virtual HRESULT SetMachineId(const char* machine_id) = 0;

 protected:
  ~IParamsInit() = default;
};
