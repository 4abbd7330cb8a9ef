// The impulse response that every effect plug-in of the process convolves with.
// This is the loader; each plug-in has a convolver of its own
// (dsp/engine/convolver/corvex_ir.h).
//
// Files load on a thread of their own. A file that can't be loaded leaves no
// response until another one succeeds.
#pragma once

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

  // None while another file than the last one loads. Any thread.
  COrvexIR::Kernel kernel() const;

  // Tasks posted here run after the loads asked for so far.
  scoped_refptr<base::SequencedTaskRunner> task_runner() const { return thread_.task_runner(); }

 private:
  void DoLoadIRKernel();

  base::Lock owner_lock_;  // not the other one: the audio thread takes that
  const void* owner_ = nullptr;

  mutable base::Lock lock_;
  std::wstring requested_path_;
  COrvexIR::Kernel kernel_;

  base::Thread thread_{"OrvexIR"};
};

}  // namespace dsp
