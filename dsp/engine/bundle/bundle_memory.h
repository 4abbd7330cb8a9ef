// The memory that a bundle lives in. Its caller provides four regions and the
// bundle allocates nothing.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <new>

namespace dsp {

// What each region must hold, and, once its owner has allocated it, where it
// lies. A region of size 0 isn't needed.
struct BundleMemoryTable {
  enum RegionType : int32_t { kInstance, kPersistent, kCoefficients, kScratch };

  struct Region {
    uint32_t size = 0;  // bytes
    RegionType type = kInstance;
    void* base = nullptr;
  };
  std::array<Region, 4> regions{
      {{0, kInstance}, {0, kPersistent}, {0, kCoefficients}, {0, kScratch}}};
};

// Hands out the parts of one region, one after the other. Without a base it
// gives null and only measures, so that sizing and laying out are one code:
// constructors take their parts and don't look into them.
class BundleRegion {
 public:
  explicit BundleRegion(void* base = nullptr) {
    auto address = reinterpret_cast<uintptr_t>(base);
    base_ = reinterpret_cast<std::byte*>(RoundUp(address));
  }

  template <class T>
  T* Take(size_t count = 1) {
    static_assert(alignof(T) <= kAlignment);
    std::byte* part = base_ ? base_ + used_ : nullptr;
    used_ += RoundUp(count * sizeof(T));
    return part ? new (part) T[count]() : nullptr;
  }

  // With room for aligning the base.
  uint32_t size() const { return used_ ? static_cast<uint32_t>(used_ + kAlignment - 1) : 0; }

 private:
  static constexpr size_t kAlignment = alignof(void*);
  static constexpr size_t RoundUp(size_t size) { return (size + kAlignment - 1) & -kAlignment; }

  std::byte* base_;
  size_t used_ = 0;
};

struct BundleMemory {
  BundleMemory() = default;
  explicit BundleMemory(const BundleMemoryTable& table)
      : instance(table.regions[0].base),
        persistent(table.regions[1].base),
        coefficients(table.regions[2].base),
        scratch(table.regions[3].base) {}

  // Kept for the life of the bundle.
  BundleRegion instance;
  BundleRegion persistent;
  BundleRegion coefficients;
  // Valid during one call; the stages use it in turn.
  BundleRegion scratch;
};

}  // namespace dsp
