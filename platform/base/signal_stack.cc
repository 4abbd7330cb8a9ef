#include "platform/base/signal_stack.h"

#include <signal.h>
#include <sys/mman.h>

#include <cstddef>

namespace base {
namespace {

// Only pages that a handler touches take memory.
constexpr size_t kStackSize = 256 * 1024;
// A guard at each end keeps the stack a mapping of its own, apart from any heap.
constexpr size_t kGuardSize = 4096;
constexpr size_t kMappingSize = kStackSize + 2 * kGuardSize;

}  // namespace

SignalStack::SignalStack() {
  stack_t stack;
  if (sigaltstack(nullptr, &stack) != 0 || !(stack.ss_flags & SS_DISABLE)) return;
  void* const mapping =
      mmap(nullptr, kMappingSize, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
  if (mapping == MAP_FAILED) return;
  mapping_ = mapping;
  stack = {.ss_sp = static_cast<char*>(mapping) + kGuardSize, .ss_flags = 0, .ss_size = kStackSize};
  if (mprotect(stack.ss_sp, kStackSize, PROT_READ | PROT_WRITE) == 0) sigaltstack(&stack, nullptr);
}

SignalStack::~SignalStack() {
  if (!mapping_) return;
  const stack_t none = {.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
  if (sigaltstack(&none, nullptr) == 0) munmap(mapping_, kMappingSize);
}

}  // namespace base
