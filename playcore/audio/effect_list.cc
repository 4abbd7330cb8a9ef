/*
 * Keeps the effects sorted by kind and replaces the whole list on a change, so a reader's copy
 * stays untouched.
 */
#include "playcore/audio/effect_list.h"

#include <algorithm>

namespace playcore {

void EffectList::Add(scoped_refptr<ASP> effect) {
  // Held from the read to the Set, or one of two simultaneous changes would be lost.
  base::AutoLock hold(change_lock_);
  auto changed = std::make_shared<Effects>(*effects_.Get());
  const auto place =
      std::upper_bound(changed->begin(), changed->end(), effect,
                       [](const auto& a, const auto& b) { return a->GetKind() < b->GetKind(); });
  changed->insert(place, std::move(effect));
  effects_.Set(std::move(changed));
}

void EffectList::Remove(const ASP* effect) {
  base::AutoLock hold(change_lock_);
  auto changed = std::make_shared<Effects>(*effects_.Get());
  std::erase_if(*changed, [effect](const auto& held) { return held.get() == effect; });
  effects_.Set(std::move(changed));
}

}  // namespace playcore
