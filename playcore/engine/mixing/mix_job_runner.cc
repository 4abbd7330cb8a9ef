#include "playcore/engine/mixing/mix_job_runner.h"

#include "playcore/common/thread_reaper.h"

namespace playcore {

// Brings the events of one job from the threads of its graph to the runner's.
class MixJobRunner::WriterEvents : public zenmo::Implements<IAudioWriterEventSink> {
 public:
  WriterEvents(MixJobRunner* runner, int job) : runner_(runner), job_(job) {}

  void OnStart() override {}
  void OnFinish() override { PostEnd("MixStream::OnFinish", &IMixStreamEvents::OnFinish); }
  void OnError() override { PostEnd("MixStream::OnError", &IMixStreamEvents::OnError); }
  void OnProgress(float progress) override {
    tasks_->PostTask("MixStream::OnProgress", [runner = runner_, job = job_, progress] {
      runner->TellProgress(job, progress);
    });
  }

 private:
  void PostEnd(const char* from, void (IMixStreamEvents::*event)()) {
    tasks_->PostTask(from, [runner = runner_, job = job_, event] { runner->EndJob(job, event); });
  }

  MixJobRunner* const runner_;  // outlives its thread, and so all tasks
  const int job_;
  const scoped_refptr<base::SequencedTaskRunner> tasks_ =
      base::MessageLoop::current()->task_runner();
};

void MixJobRunner::Destroy(std::unique_ptr<MixJobRunner> runner) {
  if (runner->tasks_ && runner->tasks_->RunsTasksOnCurrentThread()) {
    ThreadReaper::End(std::move(runner));
  }
}

bool MixJobRunner::Run(const MixRequest& request) {
  base::AutoLock hold(lock_);
  if (!thread_.Start()) return false;
  tasks_ = thread_.task_runner();
  return tasks_->PostTask("MixStream::MixStreamToFile",
                          [this, number = ++wanted_job_, request] { StartJob(number, request); });
}

bool MixJobRunner::Cancel() {
  base::AutoLock hold(lock_);
  if (!tasks_) return false;
  ++wanted_job_;
  return tasks_->PostTask("MixStream::CancelMix", [this] { job_ = nullptr; });
}

void MixJobRunner::StartJob(int number, const MixRequest& request) {
  job_ = nullptr;  // first: the two may write the same file
  if (number != wanted_job_) return;
  job_ = std::make_unique<MixJob>(request);
  job_->Start(zenmo::Make<WriterEvents>(this, number));
}

void MixJobRunner::TellProgress(int number, float progress) {
  if (IsWanted(number) && job_->events()) job_->events()->OnProgress(progress);
}

// The graph goes first. When the host hears of the end, the file is closed, its stream
// and its effects are free again, and the job holds no reference on the mix stream.
void MixJobRunner::EndJob(int number, void (IMixStreamEvents::*event)()) {
  if (!IsWanted(number)) return;
  const scoped_refptr<IMixStreamEvents> events = job_->events();
  if (job_->IsMusicUnreadable()) event = &IMixStreamEvents::OnError;
  job_ = nullptr;
  if (events && number == wanted_job_) (events.get()->*event)();
}

}  // namespace playcore
