// Memory that one object allocates and its caller frees.
#pragma once

#include <cstdlib>
#include <memory>

// Null when there is none.
inline void* CoTaskMemAlloc(size_t size) { return std::malloc(size); }
inline void CoTaskMemFree(void* memory) { std::free(memory); }

struct FreeTaskMemory {
  void operator()(void* memory) const { CoTaskMemFree(memory); }
};
template <class T>
using TaskMemory = std::unique_ptr<T, FreeTaskMemory>;
