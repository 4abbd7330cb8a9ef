// Brings the events of a graph to the thread that controls it.
#pragma once

#include <functional>
#include <memory>

#include "platform/base/task_runner.h"
#include "platform/graph/filter_graph.h"

namespace playcore {

// Made, used and destroyed on the runner's thread; the handler is called there
// and may destroy the notifier. Nothing comes after its destruction.
class MediaEventNotifier {
 public:
  // False when it wants no more of the events that are waiting.
  using Handler = std::function<bool(LONG code, intptr_t param1, intptr_t param2)>;

  // Null when the graph has no events.
  static std::unique_ptr<MediaEventNotifier> Create(IFilterGraph* graph,
                                                    scoped_refptr<base::SequencedTaskRunner> runner,
                                                    Handler handler);
  ~MediaEventNotifier();

 private:
  struct Receiver {
    scoped_refptr<IMediaEventEx> events;
    Handler handler;
  };

  explicit MediaEventNotifier(std::shared_ptr<Receiver> receiver);
  static void DrainEvents(const std::weak_ptr<Receiver>& weak_receiver);

  const std::shared_ptr<Receiver> receiver_;
};

}  // namespace playcore
