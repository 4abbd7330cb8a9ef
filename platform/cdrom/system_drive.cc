/*
 * Serves a drive or an image through two handles. The file descriptor reads data sectors and asks
 * the kernel about the disc, while libcdio opens the same path again for the table and the audio.
 * ReadTable must come before ReadAudio, and starts afresh after a change of disc.
 */
#include "platform/cdrom/system_drive.h"

#include <fcntl.h>
#include <linux/cdrom.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <climits>

#include "platform/base/files.h"
#include "platform/base/strings.h"
#include "platform/cdrom/cdio_disc.h"

namespace cdrom {
namespace {

class SystemDrive : public Drive {
 public:
  SystemDrive(const base::FilePath& path, base::ScopedFD file, bool is_device)
      : path_(path), file_(std::move(file)), is_device_(is_device) {}

  std::optional<TableOfContents> ReadTable() override {
    if (!is_device_ && !base::EqualsIgnoreCase(path_.Extension(), L".cue")) return {};
    // Asked before the table is read: a disc swapped during the reading is then still reported
    // later. It may set disc_changed_, so the reset has to follow.
    HasDiscChanged();  // the change that brought this disc in doesn't count
    disc_changed_ = false;
    disc_ = CdioDisc::Open(path_, is_device_ ? CdioDisc::kDevice : CdioDisc::kCueSheet);
    if (!disc_) return {};
    return disc_->table();
  }

  bool IsReady() override { return base::PathExists(path_) && !HasDiscChanged(); }

  ReadResult ReadAudio(int32_t first, int count, void* buffer) override {
    // Once a change was seen, reads fail until the table is read again, lest the old table's
    // sectors come from another disc.
    if (!disc_changed_ && disc_ && disc_->ReadAudio(first, count, buffer)) return ReadResult::kDone;
    // Comes before the question about the disc, because a device that has gone would also fail
    // that one and pass for a changed disc.
    if (!base::PathExists(path_)) return ReadResult::kDeviceGone;
    return HasDiscChanged() ? ReadResult::kDiscChanged : ReadResult::kUnreadable;
  }

  bool ReadData(int64_t first, int64_t count, void* buffer) override {
    const int64_t size = count * kDataSectorSize;
    return base::ReadFullyAt(file_.get(), buffer, size, first * kDataSectorSize) == size;
  }

  // lseek gives -1 when it fails, which becomes the 0 for an unknown size.
  int64_t Size() override { return std::max<int64_t>(lseek(file_.get(), 0, SEEK_END), 0); }

 private:
  // The system tells of a change only once.
  bool HasDiscChanged() {
    if (!is_device_) return false;
    // Only 1 means a change; an error gives -1 and isn't remembered. Neither is the status below,
    // so a drive that was merely busy can be ready again.
    disc_changed_ |= ioctl(file_.get(), CDROM_MEDIA_CHANGED, CDSL_CURRENT) == 1;
    return disc_changed_ || ioctl(file_.get(), CDROM_DRIVE_STATUS, CDSL_CURRENT) != CDS_DISC_OK;
  }

  const base::FilePath path_;
  const base::ScopedFD file_;
  const bool is_device_;
  std::unique_ptr<CdioDisc> disc_;  // since the table was read
  bool disc_changed_ = false;
};

}  // namespace

bool CanBeDrive(const base::FilePath& path) {
  struct stat status;
  return stat(path.AsUTF8().c_str(), &status) == 0 &&
         (S_ISBLK(status.st_mode) || S_ISREG(status.st_mode));
}

std::unique_ptr<Drive> OpenSystemDrive(const base::FilePath& path) {
  // O_NONBLOCK lets a drive open with no disc in it.
  base::ScopedFD file(open(path.AsUTF8().c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
  struct stat status;
  // Also catches a failed open, whose descriptor of -1 fstat refuses.
  if (fstat(file.get(), &status) != 0) return nullptr;
  return std::make_unique<SystemDrive>(path, std::move(file), S_ISBLK(status.st_mode));
}

}  // namespace cdrom
