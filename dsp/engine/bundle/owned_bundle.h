// A bundle together with the memory that it lives in.
#pragma once

#include <array>
#include <cstddef>
#include <memory>

#include "dsp/engine/bundle/fx_bundle.h"

namespace dsp {

class OwnedBundle {
 public:
  // The params are valid. Throws std::bad_alloc.
  explicit OwnedBundle(const BundleInstanceParams& params) {
    BundleMemoryTable table;
    FxBundle::GetMemoryTable(params, &table);
    for (size_t i = 0; i < regions_.size(); ++i) {
      if (table.regions[i].size == 0) continue;
      regions_[i] = std::make_unique<std::byte[]>(table.regions[i].size);
      table.regions[i].base = regions_[i].get();
    }
    FxBundle::Create(table, params, &bundle_);
  }

  FxBundle* operator->() { return bundle_; }

 private:
  std::array<std::unique_ptr<std::byte[]>, 4> regions_;
  FxBundle* bundle_ = nullptr;
};

}  // namespace dsp
