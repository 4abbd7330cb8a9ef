/*
 * Takes an error from a module to the listeners and into a bounded history. A module's first
 * report registers its table, which has to happen before the full code is built, since the id is
 * part of it. The reporter then looks up the event type, tells the listeners and records the
 * error.
 */
#include "playcore/common/media_error_reporter.h"

#include "platform/base/at_exit.h"
#include "platform/base/strings.h"
#include "platform/base/time.h"

namespace playcore {
namespace {

std::string TimeStamp() {
  base::Time::Exploded now;
  base::Time::Now().LocalExplode(&now);
  return base::StringPrintf("%d%02d%02dT%02d%02d%02d", now.year, now.month, now.day_of_month,
                            now.hour, now.minute, now.second);
}

}  // namespace

MediaErrorReporter* MediaErrorReporter::GetInstance() {
  return base::LazyInstance<MediaErrorReporter>::Get();
}

void MediaErrorReporter::Report(MediaError error) {
  int event_type = ErrorCodeRegistry::GetInstance()->GetEventType(error.code);
  if (event_type != ErrorCodeRegistry::kNotAnnounced) {
    // Emitted before lock_ is taken, so a listener may call recent_errors() without a deadlock; it
    // won't find this error there yet. The move below also has to come after this use.
    signal_.Emit(error.cookie, event_type, error.value1, error.value2);
  }
  std::lock_guard hold(lock_);
  errors_.push_back(std::move(error));
  if (errors_.size() > kKeptErrors) errors_.pop_front();
}

std::vector<MediaError> MediaErrorReporter::recent_errors() const {
  std::lock_guard hold(lock_);
  return {errors_.begin(), errors_.end()};
}

void ErrorModule::Report(intptr_t cookie, int code, uint32_t value1, int value2) {
  // A second thread waits here until the first has set id_, so neither builds a code with id 0.
  std::call_once(registered_,
                 [this] { id_ = ErrorCodeRegistry::GetInstance()->RegisterModule(name_, table_); });
  MediaErrorReporter::GetInstance()->Report(
      {cookie, ErrorCodeRegistry::FullCode(id_, code), value1, value2, TimeStamp()});
}

}  // namespace playcore
