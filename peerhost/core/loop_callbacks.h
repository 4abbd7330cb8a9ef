// The way from other threads to an object that lives on one loop.
//
//   network->SetHttpResultCallback(callbacks_.Make(base::Bind(&Topic::OnCounts, this)));
#pragma once

#include <memory>
#include <tuple>
#include <type_traits>
#include <utility>

#include "platform/base/task_runner.h"

namespace transfer {

// Belongs to the loop's thread, or goes after the loop has ended.
class LoopCallbacks {
 public:
  explicit LoopCallbacks(scoped_refptr<base::SequencedTaskRunner> loop) : loop_(std::move(loop)) {}
  LoopCallbacks(const LoopCallbacks&) = delete;
  LoopCallbacks& operator=(const LoopCallbacks&) = delete;
  ~LoopCallbacks() { Drop(); }

  // A callback that any thread may call, keep and destroy, also after this has gone. It copies its
  // arguments and posts them, even on the loop itself. `function` runs there unless Drop has come
  // first, so it may hold a plain pointer to its object.
  template <class Function>
  auto Make(Function function) const {
    return [loop = loop_, dropped = dropped_, function]<class... Args>(Args... args) {
      static_assert((... && !std::is_pointer_v<Args>), "copy what it points to");
      // Shared, since a task is copied on its way.
      auto held = std::make_shared<std::tuple<Args...>>(std::move(args)...);
      loop->PostTask(FROM_HERE, [dropped, function, held] {
        if (!*dropped) std::apply(function, std::move(*held));
      });
    };
  }

  // For good.
  void Drop() { *dropped_ = true; }

 private:
  const scoped_refptr<base::SequencedTaskRunner> loop_;
  const std::shared_ptr<bool> dropped_ = std::make_shared<bool>(false);
};

}  // namespace transfer
