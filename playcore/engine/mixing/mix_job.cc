/*
 * Builds the graph of one mix, sets its stop time and pitch, and runs it. Failures reach the sink
 * by two ways: Start reports what goes wrong before the graph runs, and the notifier reports
 * events that break it off later. The writer holds the same sink and tells it of the rest.
 */
#include "playcore/engine/mixing/mix_job.h"

#include "platform/base/message_loop.h"
#include "playcore/audio/asp_manager.h"
#include "playcore/audio/mixing/pitch_transform_filter.h"
#include "playcore/common/run_guarded.h"
#include "playcore/sources/media_source.h"

namespace playcore {
namespace {

// After these the file can't be whole, and the writer may never hear of an end.
bool BreaksOff(LONG event) {
  return event == EC_USERABORT || event == EC_ERRORABORT || event == EC_STREAM_ERROR_STOPPED;
}

}  // namespace

void MixJob::Start(scoped_refptr<IAudioWriterEventSink> sink) {
  if (FAILED(RunGuarded([&] { return BuildAndRun(sink); }))) sink->OnError();
}

HRESULT MixJob::BuildAndRun(const scoped_refptr<IAudioWriterEventSink>& sink) {
  // Kept in a member because IsMusicUnreadable asks it after the graph has run.
  source_ = CreateMediaSourceFromStream(request_.music.get());
  if (!source_) return E_POINTER;
  // The stream may come from a player or a job whose stop has aborted it.
  source_->stream()->ClearAbort();
  auto writer = zenmo::Make<AudioWriter>(sink);
  writer->SetOutputPath(request_.path.c_str());
  HRESULT result = builder_.BuildWithMixRenderer(
      source_.get(), GetASPManager(), request_.voice.get(), writer.get(), /*pitch=*/true);
  if (FAILED(result)) return result;

  auto control = zenmo::Query<IMediaControl>(builder_.graph());
  auto seeking = zenmo::Query<IMediaSeeking>(builder_.graph());
  // Comes before Run, so that an early break isn't missed. The callback holds its own reference on
  // the sink, since this method returns long before the events arrive.
  notifier_ =
      MediaEventNotifier::Create(builder_.graph(), base::MessageLoop::current()->task_runner(),
                                 [sink](LONG event, intptr_t, intptr_t) {
                                   if (BreaksOff(event)) sink->OnError();
                                   return true;
                                 });
  if (!control || !seeking || !notifier_) return E_NOINTERFACE;
  // A copy, because SetPositions wants a pointer it may write through and the request is const.
  // The start position stays as it is.
  LONGLONG stop = request_.stop;
  result = seeking->SetPositions(nullptr, AM_SEEKING_NoPositioning, &stop,
                                 AM_SEEKING_AbsolutePositioning);
  if (FAILED(result)) return result;
  // Before Run, so that the first samples are shifted too.
  if (auto pitch = builder_.GetPitchConfig()) pitch->SetPitch(request_.pitch);
  return control->Run();
}

}  // namespace playcore
