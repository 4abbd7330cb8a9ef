/*
 * Queues conversions to M4A on one worker thread, where the newest request displaces those before
 * it. Convert() gives each job a stop flag of its own, marks the previous flag as replaced and
 * posts the job. Cancel() marks the newest flag, which is enough because the older ones are
 * already marked.
 */
#include "playcore/include/m4a_convert.h"

#include <memory>

#include "common/unknown.h"
#include "platform/base/lock.h"
#include "platform/base/native_library.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/common/thread_reaper.h"
#include "playcore/engine/side_jobs/m4a_conversion.h"
#include "playcore/engine/thread_owner_guard.h"

namespace playcore {
namespace {

base::FilePath PathOrEmpty(const wchar_t* path) { return base::FilePath(path ? path : L""); }

class M4aConvert : public zenmo::Implements<IM4aConvert> {
 public:
  // The last reference may go in a call made on the worker thread. Ending the worker there would
  // make the thread wait for itself, so ThreadReaper takes it over.
  ~M4aConvert() override {
    const auto tasks = worker_->thread.task_runner();
    if (tasks && tasks->RunsTasksOnCurrentThread()) ThreadReaper::End(std::move(worker_));
  }

  bool Convert(const wchar_t* source, const wchar_t* destination, IExternalDSPSet* effects,
               IM4aConvertSink* sink) override {
    const M4aConversion conversion = {PathOrEmpty(source), PathOrEmpty(destination), effects, sink,
                                      new ConversionStop};
    // Called after Post() has released the lock, so the sink may call back into this object.
    if (!Post(conversion) && sink) sink->OnFailed();
    return true;
  }

  bool Cancel() override {
    base::AutoLock hold(lock_);
    if (newest_) newest_->Request(ConversionStop::Reason::kCancelled);
    return true;
  }

 private:
  // Its end runs the conversions that have been posted.
  struct Worker {
    ThreadOwnerGuard guard;
    SETranslatedThread thread{"M4aConvert"};
  };

  // False when the system gives no thread.
  bool Post(const M4aConversion& conversion) {
    base::AutoLock hold(lock_);
    // After requests A, B and C, A and B are marked and C runs freely. A job that was cancelled
    // before keeps that reason.
    if (newest_) newest_->Request(ConversionStop::Reason::kReplaced);
    newest_ = conversion.stop;
    return worker_->thread.Start() &&
           worker_->thread.task_runner()->PostTask("M4aConvert::Convert",
                                                   [conversion] { conversion.Run(); });
  }

  std::unique_ptr<Worker> worker_ = std::make_unique<Worker>();
  base::Lock lock_;
  scoped_refptr<ConversionStop> newest_;  // all before it have been stopped
};

}  // namespace
}  // namespace playcore

ZENMO_EXPORT HRESULT CreateM4aConvert(IM4aConvert** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<playcore::M4aConvert>().Detach();
  return S_OK;
}
