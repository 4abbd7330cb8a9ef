// Keeps the network core's few decisions from one run to the next.
#pragma once

#include "common/unknown.h"
#include "nettrans/include/registry_store.h"

namespace transfer {

// The values stand in zenmo/registry.ini of the user's configuration folder, in the section
// [HKEY_CURRENT_USER\Software\zenmo\<key>]. From any thread. A value that can't be written
// is logged and lost.
class IniRegistryStore final : public zenmo::Implements<IRegistryStore> {
 public:
  void SetValue(const char* key, const char* name, const char* value) override;
  bool GetValue(const char* key, const char* name, IStringSink* sink) override;
};

}  // namespace transfer
