// The effects of the chain in their order: by kind, and as added within a kind.
#pragma once

#include <memory>
#include <vector>

#include "platform/base/lock.h"
#include "playcore/audio/asp.h"
#include "playcore/audio/shared_slot.h"

namespace playcore {

// Any thread. A change makes a new list, so that one who walks through the old
// one misses nothing.
class EffectList {
 public:
  using Effects = std::vector<scoped_refptr<ASP>>;

  std::shared_ptr<const Effects> Get() const { return effects_.Get(); }

  void Add(scoped_refptr<ASP> effect);
  // It may still be at work for the length of a block.
  void Remove(const ASP* effect);

 private:
  base::Lock change_lock_;
  SharedSlot<std::shared_ptr<const Effects>> effects_{std::make_shared<Effects>()};
};

}  // namespace playcore
