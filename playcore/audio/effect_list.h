// The effects of the chain in their order: by kind, within a kind as added.
#pragma once

#include <vector>

#include "platform/base/lock.h"
#include "playcore/audio/asp.h"

namespace playcore {

// Any thread. Its lock is held for one look only, never while an effect works.
class EffectList {
 public:
  void Add(scoped_refptr<ASP> effect);
  void Remove(const ASP* effect);

  // The effect at this place, or null behind the last one: a walk from 0 needs
  // no count, which could change under it.
  scoped_refptr<ASP> At(size_t index) const;

 private:
  mutable base::Lock lock_;
  std::vector<scoped_refptr<ASP>> effects_;
};

}  // namespace playcore
