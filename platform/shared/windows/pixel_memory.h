// The memory behind a window's surface, which a server can map too.
#pragma once

#include <memory>

#include "platform/base/files.h"
#include "platform/shared/include/painting.h"

namespace platform {

class PixelMemory {
 public:
  // Black. Null when a side is negative or too large, or the memory is refused.
  static std::unique_ptr<PixelMemory> Create(int width, int height);
  PixelMemory(const PixelMemory&) = delete;
  PixelMemory& operator=(const PixelMemory&) = delete;
  ~PixelMemory();

  // Its pixels are null when it has no area.
  const Surface& surface() const { return surface_; }
  // The file that is mapped, for the first who asks. There may be none.
  base::ScopedFD TakeFile() { return std::move(file_); }

 private:
  PixelMemory(int width, int height) : surface_{nullptr, width, height} {}
  size_t bytes() const { return sizeof(uint32_t) * surface_.width * surface_.height; }

  Surface surface_;
  base::ScopedFD file_;
};

}  // namespace platform
