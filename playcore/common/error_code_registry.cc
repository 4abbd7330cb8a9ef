/*
 * Hands out module ids and finds the event type behind a full code, both under one lock, so
 * modules may register while other threads report.
 */
#include "playcore/common/error_code_registry.h"

#include <utility>

#include "platform/base/at_exit.h"

namespace playcore {

ErrorCodeRegistry* ErrorCodeRegistry::GetInstance() {
  return base::LazyInstance<ErrorCodeRegistry>::Get();
}

int ErrorCodeRegistry::RegisterModule(std::string name, ErrorTable table) {
  std::lock_guard hold(lock_);
  int id = static_cast<int>(modules_.size()) + 1;
  modules_[id] = {std::move(name), std::move(table)};
  return id;
}

int ErrorCodeRegistry::GetEventType(int code) const {
  std::lock_guard hold(lock_);
  // The shift comes before the mask: 0x200005 gives module 2 and, below, own code 5. Ids start at
  // 1, so a bare code under 0x100000 finds no module.
  auto module = modules_.find(code >> 20 & 0x3FF);
  if (module == modules_.end()) return kNotAnnounced;
  auto meaning = module->second.table.find(code & 0xFFFFF);
  return meaning == module->second.table.end() ? kNotAnnounced : meaning->second.event_type;
}

}  // namespace playcore
