#include "platform/base/at_exit.h"

#include <mutex>
#include <vector>

namespace base {
namespace {

struct Callbacks {
  ~Callbacks() {
    // A callback may register another one.
    for (;;) {
      Closure last;
      {
        std::lock_guard hold(mutex);
        if (list.empty()) return;
        last = std::move(list.back());
        list.pop_back();
      }
      last();
    }
  }
  std::mutex mutex;
  std::vector<Closure> list;
};

}  // namespace

void AtExitManager::RegisterCallback(Closure callback) {
  static Callbacks callbacks;
  std::lock_guard hold(callbacks.mutex);
  callbacks.list.push_back(std::move(callback));
}

}  // namespace base
