// A brake that holds one of the host's worker threads below a share of one processor.
//
//   scoped_refptr<IThreadCpuUsageControl> brake;  // platform/base/ref_counted.h
//   CreateThreadCpuUsageControl(brake.Receive());
//   brake->SetThread(worker_id);
//   brake->Start();
//
// Whenever the thread has used 50 ms of processor time it rests, for a second at most:
// so a limit of 1 % gives about 6 %. A rest is a real-time signal, and may end the
// thread's own sleeps and polls with EINTR; a thread that blocks all signals isn't
// braked. The last release ends a rest at once.
#pragma once

#include "platform/win32/unknown.h"

struct IThreadCpuUsageControl;

// Held without a reference: it lives until the brake has been released.
struct IWorkProgress : IUnknown {
  // How much of the work is done. Called on the thread "sched", which the last release
  // of any brake waits for: don't release one here.
  virtual int64_t GetProgress(IThreadCpuUsageControl* control) = 0;

 protected:
  ~IWorkProgress() = default;
};

// Any thread may call it, also after Start.
struct IThreadCpuUsageControl : IUnknown {
  // The gettid of a thread of this process; any other number is no thread.
  virtual void SetThread(DWORD thread) = 0;
  virtual void SetProgressSource(IWorkProgress* progress) = 0;
  // 25 at first. Values outside 1 to 100 change nothing.
  virtual void SetMaxCpuPercent(int percent) = 0;
  // False makes it a batch thread, which gives way to others when they wake.
  virtual void SetNormalPriority(bool normal) = 0;
  // A deadline, counted from the start; 0 for none. Rests shrink when the work would be
  // late, and after the deadline there are none.
  virtual void SetLimit(DWORD milliseconds) = 0;
  // The whole work, in the units of GetProgress.
  virtual void SetTimes(int64_t total_work) = 0;
  // Does nothing when SetThread named the thread that called it.
  virtual void Start() = 0;

 protected:
  ~IThreadCpuUsageControl() = default;
};

extern "C" {
// Also ordinal_6. E_POINTER without a place for the brake.
HRESULT CreateThreadCpuUsageControl(IThreadCpuUsageControl** control);
}
