/*
 * Recognizes an SACD in a drive by the signature of its master TOC and then serves byte ranges
 * from it, though the drive reads only whole sectors. Read fetches aligned runs straight into the
 * caller's buffer and sends the rest through ReadWithinSector. Both start from the position, which
 * moves only by what was delivered.
 */
#include "playcore/formats/dsd/disc/sacd_media_disc.h"

#include <algorithm>
#include <cstring>

#include "platform/cdrom/drive_paths.h"
#include "playcore/formats/dsd/disc/sacd_sectors.h"

namespace playcore {
namespace {

using cdrom::kDataSectorSize;

bool IsSacdDisc(cdrom::Drive* drive) {
  uint8_t sector[kDataSectorSize];
  return drive->ReadData(kMasterTocSector, 1, sector) && HasSignature(sector, kMasterTocSignature);
}

}  // namespace

std::unique_ptr<sacd_media_disc_t> sacd_media_disc_t::Open(const std::wstring& root) {
  std::unique_ptr<cdrom::Drive> drive = cdrom::OpenDrive(cdrom::MakeDevicePath(root));
  if (!drive || !IsSacdDisc(drive.get())) return nullptr;
  return std::make_unique<sacd_media_disc_t>(std::move(drive));
}

bool sacd_media_disc_t::Seek(int64_t position) {
  if (position >= 0) position_ = position;
  return position >= 0;
}

int64_t sacd_media_disc_t::Read(void* buffer, int64_t count) {
  auto* const out = static_cast<uint8_t*>(buffer);
  int64_t done = 0;
  bool one_by_one = false;  // after a run of sectors has failed, to find the bad one
  while (done < count) {
    // Off a sector's beginning this is 0, so the first step only reaches the next boundary.
    const int64_t sectors = position_ % kDataSectorSize == 0 ? (count - done) / kDataSectorSize : 0;
    int64_t read = 0;
    if (sectors > 1 && !one_by_one) {
      // A failed run moves neither position nor count, so the same range is tried again sector by
      // sector.
      one_by_one = !drive_->ReadData(position_ / kDataSectorSize, sectors, out + done);
      if (!one_by_one) read = sectors * kDataSectorSize;
    } else {
      read = ReadWithinSector(out + done, count - done);
      if (read == 0) break;
    }
    position_ += read;
    done += read;
  }
  return done;
}

// From the position up to the end of its sector at most; 0 when that can't be read.
int64_t sacd_media_disc_t::ReadWithinSector(uint8_t* buffer, int64_t count) {
  uint8_t sector[kDataSectorSize];
  // Goes through a local sector, since the caller's buffer may have less room than one.
  if (!drive_->ReadData(position_ / kDataSectorSize, 1, sector)) return 0;
  const int64_t head = position_ % kDataSectorSize;
  count = std::min(count, kDataSectorSize - head);
  std::memcpy(buffer, sector + head, count);
  return count;
}

}  // namespace playcore
