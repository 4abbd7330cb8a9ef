#include "playcore/audio/effect_list.h"

#include <algorithm>

namespace playcore {

void EffectList::Add(scoped_refptr<ASP> effect) {
  base::AutoLock hold(lock_);
  const auto place = std::upper_bound(
      effects_.begin(), effects_.end(), effect,
      [](const auto& a, const auto& b) { return a->GetKind() < b->GetKind(); });
  effects_.insert(place, std::move(effect));
}

void EffectList::Remove(const ASP* effect) {
  base::AutoLock hold(lock_);
  std::erase_if(effects_, [effect](const auto& held) { return held.get() == effect; });
}

scoped_refptr<ASP> EffectList::At(size_t index) const {
  base::AutoLock hold(lock_);
  return index < effects_.size() ? effects_[index] : nullptr;
}

}  // namespace playcore
