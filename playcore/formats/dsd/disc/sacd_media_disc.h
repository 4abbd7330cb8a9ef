// A drive as the medium of a reader: any range of bytes out of its whole sectors.
#pragma once

#include <memory>
#include <string>

#include "platform/cdrom/drive.h"
#include "playcore/formats/dsd/sacd_media.h"

namespace playcore {

class sacd_media_disc_t : public sacd_media_t {
 public:
  // `root` as "D:". Null unless the drive holds an SACD.
  static std::unique_ptr<sacd_media_disc_t> Open(const std::wstring& root);

  explicit sacd_media_disc_t(std::unique_ptr<cdrom::Drive> drive)
      : sacd_media_t(kSacdMedia), drive_(std::move(drive)) {}

  bool Seek(int64_t position) override;
  int64_t Position() override { return position_; }
  int64_t Size() override { return drive_->Size(); }
  // Delivers what lies before a bad sector, or before the disc's end.
  int64_t Read(void* buffer, int64_t count) override;

 private:
  int64_t ReadWithinSector(uint8_t* buffer, int64_t count);

  const std::unique_ptr<cdrom::Drive> drive_;
  int64_t position_ = 0;
};

}  // namespace playcore
