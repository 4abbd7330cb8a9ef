// Tells the files that stay from those on removable, optical and network drives.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <map>
#include <mutex>

#include "platform/base/file_path.h"

namespace core {

// By a file's device number, and the type that statfs tells.
bool IsFixedDrive(dev_t device, uint32_t file_system_type,
                  const base::FilePath& sysfs = base::FilePath(L"/sys"));

// Judges each device once. From any thread.
class FixedDrives {
 public:
  // False for a file that isn't there.
  bool IsOnFixedDrive(const base::FilePath& file);

 private:
  std::mutex mutex_;
  std::map<dev_t, bool> judged_;
};

}  // namespace core
