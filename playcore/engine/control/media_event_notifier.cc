/*
 * Listens to a graph's event interface and posts a task to the runner for each notification; the
 * task then empties the event queue into the handler. The tasks know the receiver only weakly, so
 * those that run after the notifier is gone find nothing to do.
 */
#include "playcore/engine/control/media_event_notifier.h"

#include "common/unknown.h"

namespace playcore {

std::unique_ptr<MediaEventNotifier> MediaEventNotifier::Create(
    IFilterGraph* graph, scoped_refptr<base::SequencedTaskRunner> runner, Handler handler) {
  auto events = zenmo::Query<IMediaEventEx>(graph);
  if (!events) return nullptr;
  auto receiver = std::make_shared<Receiver>(Receiver{events, std::move(handler)});
  // A strong pointer here would make a circle, as the receiver itself holds the events that keep
  // this callback.
  HRESULT result = events->SetNotify([runner, weak = std::weak_ptr(receiver)] {
    runner->PostTask(FROM_HERE, [weak] { DrainEvents(weak); });
  });
  if (FAILED(result)) return nullptr;
  return std::unique_ptr<MediaEventNotifier>(new MediaEventNotifier(std::move(receiver)));
}

MediaEventNotifier::MediaEventNotifier(std::shared_ptr<Receiver> receiver)
    : receiver_(std::move(receiver)) {}

MediaEventNotifier::~MediaEventNotifier() { receiver_->events->SetNotify(nullptr); }

void MediaEventNotifier::DrainEvents(const std::weak_ptr<Receiver>& weak_receiver) {
  // The handler may end the notifier; held here, the receiver outlives the call.
  while (std::shared_ptr<Receiver> receiver = weak_receiver.lock()) {
    LONG code;
    intptr_t param1, param2;
    if (FAILED(receiver->events->GetEvent(&code, &param1, &param2))) return;
    bool go_on = receiver->handler(code, param1, param2);
    // The parameters are freed before the handler's answer counts, so the event that ends the loop
    // doesn't leak them.
    if (receiver->events->FreeEventParams(code, param1, param2) != S_OK || !go_on) return;
  }
}

}  // namespace playcore
