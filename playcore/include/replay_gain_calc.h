// The replay-gain object. It measures nothing: the gain is always 0.0.
#pragma once

#include "platform/win32/unknown.h"

struct IReplayGainCalc : IUnknown {
  virtual void Init(const wchar_t* path, int value) = 0;
  virtual void Start() = 0;
  virtual void Stop() = 0;
  virtual double GetGain() = 0;

 protected:
  ~IReplayGainCalc() = default;
};

// Export 1 of the player core. E_POINTER for a null `out`; otherwise 0 and an object with
// one reference.
extern "C" HRESULT CreateReplayGainCalc(IReplayGainCalc** out);
