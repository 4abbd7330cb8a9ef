// The impulse response that every effect plug-in of the process convolves with.
// This is the loader; the convolver that it fills is dsp/engine/convolver/corvex_ir.h.
//
// Files load on a thread of their own into a convolver that stands by; the
// audio thread passes audio through until it takes over. A file that can't be
// loaded leaves it at that until another one succeeds.
#pragma once

#include <memory>
#include <string>

#include "dsp/engine/convolver/corvex_ir.h"
#include "platform/base/lock.h"
#include "platform/base/thread.h"

namespace dsp {

class OrvexIR {
 public:
  // Made by the first call and destroyed with the library.
  static OrvexIR* Get();

  OrvexIR();

  // Replaces the response for all plug-ins. The system's volume is raised until
  // `owner` releases it. False, and nothing happens, when there is no such file.
  bool LoadIRKernel(const std::wstring& path, const void* owner);
  // Lowers the volume again, unless another owner has come since.
  void ReleaseOwner(const void* owner);

  // In place, stereo. The number of frames written, or 0 while too few are
  // ready.
  int Process(float* samples, int frames);
  // Forgets the signal.
  void Reset();

  // Tasks posted here run after the loads asked for so far.
  scoped_refptr<base::SequencedTaskRunner> task_runner() const { return thread_.task_runner(); }

 private:
  void DoLoadIRKernel();

  base::Lock owner_lock_;  // not the other one: the audio thread takes that
  const void* owner_ = nullptr;

  base::Lock lock_;
  std::wstring requested_path_;
  bool loading_ = false;
  std::unique_ptr<COrvexIR> active_ = std::make_unique<COrvexIR>();
  // The loader thread's own, but for the moment of the exchange.
  std::unique_ptr<COrvexIR> standby_ = std::make_unique<COrvexIR>();

  base::Thread thread_{"OrvexIR"};
};

}  // namespace dsp
