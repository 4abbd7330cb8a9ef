// What AudioRender plays through.
#pragma once

#include <limits>

#include "platform/win32/types.h"

namespace playcore {

// The streaming thread writes, drains and asks for space; the thread that
// controls the graph does the rest.
class IOutput {
 public:
  virtual ~IOutput() = default;

  virtual void SetDevice(int index) {}
  virtual HRESULT Open(int sample_rate, int channels, int bits_per_sample, bool is_float) = 0;

  // Starts once enough is queued; each Write looks as well.
  virtual HRESULT StartIfReady() = 0;
  // What is queued stays.
  virtual HRESULT Pause() = 0;
  virtual HRESULT Stop() = 0;
  // Stops and throws away what is queued.
  virtual HRESULT Reset() = 0;

  // Takes the whole block; waits for space when it has to.
  virtual HRESULT Write(const void* data, int bytes, int channels, int sample_rate,
                        int bits_per_sample) = 0;
  // Returns when all that was written has been heard.
  virtual void Drain() = 0;
  // In bytes, of what Write takes without waiting.
  virtual int GetFreeSpace() { return std::numeric_limits<int>::max(); }

  // In the units of IBasicAudio.
  virtual HRESULT SetVolume(LONG volume) = 0;
  virtual HRESULT GetVolume(LONG* volume) = 0;
  virtual HRESULT SetPan(LONG pan) = 0;
  virtual HRESULT GetPan(LONG* pan) = 0;
};

}  // namespace playcore
