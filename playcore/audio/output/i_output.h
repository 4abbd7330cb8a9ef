// What AudioRender plays through.
#pragma once

#include <limits>

#include "platform/win32/types.h"

namespace playcore {

// Each object is opened once, before anything else. The streaming thread writes,
// drains and asks for space; the thread that controls the graph does the rest,
// also while a Write or Drain waits.
class IOutput {
 public:
  virtual ~IOutput() = default;

  virtual void SetDevice(int index) {}
  virtual HRESULT Open(int sample_rate, int channels, int bits_per_sample, bool is_float) = 0;

  // Plays once enough is queued; each Write looks as well.
  virtual HRESULT StartIfReady() = 0;
  // What is queued stays, until StartIfReady. A Write that waits returns, and
  // what it still has is queued later; a Drain goes on waiting.
  virtual HRESULT Pause() = 0;
  // Stops, throws away what is queued and ends every wait.
  virtual HRESULT Reset() = 0;

  // Takes the whole block, and waits for space when it has to.
  virtual HRESULT Write(const void* data, int bytes) = 0;
  // Returns when all that was written has been heard.
  virtual void Drain() = 0;
  // The bytes that Write takes without waiting.
  virtual int GetFreeSpace() { return std::numeric_limits<int>::max(); }

  // In the units of IBasicAudio.
  virtual HRESULT SetVolume(LONG volume) = 0;
  virtual HRESULT GetVolume(LONG* volume) = 0;
  virtual HRESULT SetPan(LONG pan) = 0;
  virtual HRESULT GetPan(LONG* pan) = 0;
};

}  // namespace playcore
