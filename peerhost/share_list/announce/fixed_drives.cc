/*
 * Decides whether a file lies on a drive that stays, from its device number, its file system's
 * type and what sysfs says of the device. IsOnFixedDrive looks the device up among earlier
 * verdicts, and asks IsFixedDrive if it is new.
 */
#include "peerhost/share_list/announce/fixed_drives.h"

#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>

#include <algorithm>

#include "platform/base/files.h"
#include "platform/base/strings.h"

namespace core {
namespace {

constexpr uint32_t kOptical[] = {ISOFS_SUPER_MAGIC, UDF_SUPER_MAGIC};
constexpr uint32_t kRemote[] = {NFS_SUPER_MAGIC,  SMB_SUPER_MAGIC, CIFS_SUPER_MAGIC,
                                SMB2_SUPER_MAGIC, V9FS_MAGIC,      CEPH_SUPER_MAGIC,
                                FUSE_SUPER_MAGIC};

// A folder without this entry counts as not removable. Partitions have none of their own, which is
// why the caller also asks the parent folder.
bool IsRemovable(const base::FilePath& device) {
  std::string text;
  return base::ReadFileToString(device.Append(L"removable"), &text) && text.starts_with('1');
}

}  // namespace

bool IsFixedDrive(dev_t device, uint32_t file_system_type, const base::FilePath& sysfs) {
  if (std::ranges::count(kOptical, file_system_type) > 0) return false;
  const base::FilePath block =
      sysfs.Append(base::StringPrintf(L"dev/block/%u:%u", major(device), minor(device)));
  // Without a block device, as with network mounts or tmpfs, the type decides alone. The remote
  // types are not consulted for a device that has an entry.
  if (!base::PathExists(block)) return std::ranges::count(kRemote, file_system_type) == 0;
  // The entry is a link, and the folder of a partition lies in that of its disk.
  return !IsRemovable(block) && !IsRemovable(block.Append(L".."));
}

bool FixedDrives::IsOnFixedDrive(const base::FilePath& file) {
  const std::string path = file.AsUTF8();
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return false;
  // Held while the device is judged, so that two threads don't judge the same one at once.
  std::lock_guard hold(mutex_);
  if (const auto found = judged_.find(status.st_dev); found != judged_.end()) return found->second;
  struct statfs system;
  // A failure isn't remembered, so the next file on this device tries again. A verdict stands for
  // as long as this object lives.
  if (statfs(path.c_str(), &system) != 0) return false;
  return judged_[status.st_dev] = IsFixedDrive(status.st_dev, static_cast<uint32_t>(system.f_type));
}

}  // namespace core
