#include "playcore/include/cd_catcher.h"

#include <memory>
#include <utility>

#include "common/unknown.h"
#include "platform/base/lock.h"
#include "platform/base/native_library.h"
#include "platform/base/thread.h"
#include "platform/cdrom/drive_paths.h"
#include "playcore/common/thread_reaper.h"
#include "playcore/engine/thread_owner_guard.h"
#include "playcore/tools/ripper/ripping_session.h"

namespace playcore {
namespace {

// The ripper's state and its thread. Apart from the object that the host counts, because the
// last release may come from inside the sink, while a task still needs both.
class Worker {
 public:
  bool Open(const std::wstring& drive_root, ICDCatchSink* sink) {
    base::AutoLock hold(lock_);
    if (session_ || is_ending_) return false;
    if (!tasks_ && thread_.Start()) tasks_ = thread_.task_runner();
    if (!tasks_) return false;
    session_ = std::make_shared<RippingSession>(sink);
    return tasks_->PostTask("CDCatcher::Open", [this, session = session_, drive_root] {
      if (!session->ReadDisc(drive_root)) Forget(session.get());
      session->TellDiscInfo();
    });
  }

  bool Run() {
    base::AutoLock hold(lock_);
    return session_ && tasks_->PostTask("CDCatcher::Run", [session = session_, cancel = cancel_] {
      session->Rip(*cancel);
    });
  }

  void Close() {
    base::AutoLock hold(lock_);
    Cancel();
    if (!session_) return;
    tasks_->PostTask("CDCatcher::Close", [session = std::move(session_)] { session->Close(); });
  }

  void Cancel() {
    base::AutoLock hold(lock_);
    std::exchange(cancel_, new base::CancellationFlag)->Cancel();
  }

  // Closes for good.
  void End() {
    base::AutoLock hold(lock_);
    is_ending_ = true;
    Close();
  }

  bool IsOwnThread() {
    base::AutoLock hold(lock_);
    return tasks_ && tasks_->RunsTasksOnCurrentThread();
  }

 private:
  // The host may have closed this session and opened another one.
  void Forget(const RippingSession* session) {
    base::AutoLock hold(lock_);
    if (session_.get() == session) session_.reset();
  }

  ThreadOwnerGuard guard_;
  base::Lock lock_;
  std::shared_ptr<RippingSession> session_;  // while the ripper is open
  // Shared by all rips since the last Cancel.
  scoped_refptr<base::CancellationFlag> cancel_{new base::CancellationFlag};
  bool is_ending_ = false;
  scoped_refptr<base::SequencedTaskRunner> tasks_;  // from the first Open on
  base::Thread thread_{"cd_catcher"};               // its end runs the tasks that are left
};

class CDCatcher : public zenmo::Implements<ICDCatch> {
 public:
  ~CDCatcher() override {
    worker_->End();
    std::unique_ptr<Worker> worker(worker_);
    if (worker->IsOwnThread()) ThreadReaper::End(std::move(worker));
  }

  bool Open(const wchar_t* drive_root, ICDCatchSink* sink) override {
    if (!drive_root || !sink) return false;
    const std::optional<cdrom::DrivePath> path = cdrom::FindDrive(base::FilePath(drive_root));
    return path && path->name.empty() && worker_->Open(path->root, sink);
  }
  bool Run() override { return worker_->Run(); }
  void Close() override { worker_->Close(); }
  void Cancel() override { worker_->Cancel(); }

 private:
  // Owned. It stays in reach while the destructor waits for it: the sink may answer the
  // cancelled rip with a call.
  Worker* const worker_ = new Worker;
};

}  // namespace
}  // namespace playcore

ZENMO_EXPORT HRESULT CreateCDCatcher(ICDCatch** out) {
  if (!out) return E_POINTER;
  *out = new playcore::CDCatcher;
  return S_OK;
}
