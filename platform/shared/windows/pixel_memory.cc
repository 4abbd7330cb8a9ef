/*
 * Maps zeroed memory for a surface, from a file in memory if possible, so that its descriptor can
 * be handed on.
 */
#include "platform/shared/windows/pixel_memory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>

namespace platform {

std::unique_ptr<PixelMemory> PixelMemory::Create(int width, int height) {
  if (std::min(width, height) < 0 || std::max(width, height) > kLargestWindowSide) return nullptr;
  std::unique_ptr<PixelMemory> memory(new PixelMemory(width, height));
  if (memory->bytes() == 0) return memory;

  base::ScopedFD file(memfd_create("window", MFD_CLOEXEC));
  if (file.is_valid() && ftruncate(file.get(), memory->bytes()) != 0) file.reset();
  // Without a file the mapping is private: the window can still draw, but there is nothing for a
  // server to map.
  void* pixels = mmap(nullptr, memory->bytes(), PROT_READ | PROT_WRITE,
                      file.is_valid() ? MAP_SHARED : MAP_PRIVATE | MAP_ANONYMOUS, file.get(), 0);
  if (pixels == MAP_FAILED) return nullptr;
  memory->surface_.pixels = static_cast<uint32_t*>(pixels);
  // The mapping stays valid after this descriptor is closed.
  memory->file_ = std::move(file);
  return memory;
}

PixelMemory::~PixelMemory() {
  if (surface_.pixels) munmap(surface_.pixels, bytes());
}

}  // namespace platform
