#include "playcore/formats/dsd/disc/sacd_sectors.h"

namespace playcore {

std::optional<SacdSectors> SacdSectors::Find(sacd_media_t* media) {
  for (const SacdSectors& sectors : {SacdSectors(media, 2064, 12), SacdSectors(media, 2048, 0)}) {
    uint8_t head[kMasterTocSignature.size()];
    if (media->Seek(sectors.PositionOf(kMasterTocSector)) && media->ReadAll(head, sizeof(head)) &&
        HasSignature(head, kMasterTocSignature)) {
      return sectors;
    }
  }
  return std::nullopt;
}

bool SacdSectors::IsOnMedium(int64_t sector) const {
  return PositionOf(sector) + kSacdSectorSize <= media_->Size();
}

// Always with a seek: after a failed read the medium may stand anywhere.
bool SacdSectors::ReadOne(int64_t sector, uint8_t* buffer) const {
  return media_->Seek(PositionOf(sector)) && media_->ReadAll(buffer, kSacdSectorSize);
}

// Grows with what comes, not with what a table claims.
std::vector<uint8_t> SacdSectors::Read(int64_t first, int count) const {
  std::vector<uint8_t> bytes;
  for (int i = 0; i < count; ++i) {
    bytes.resize(bytes.size() + kSacdSectorSize);
    if (!ReadOne(first + i, &bytes[i * kSacdSectorSize])) return {};
  }
  return bytes;
}

}  // namespace playcore
