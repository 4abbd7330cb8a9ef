// The sectors of an SACD, whether an image holds their user data alone or with a header and
// a checksum around each.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "playcore/formats/dsd/sacd_media.h"

namespace playcore {

inline constexpr int kSacdSectorSize = 2048;  // of the user data
inline constexpr int kMasterTocSector = 510;
inline constexpr std::string_view kMasterTocSignature = "SACDMTOC";

// Every table of a disc begins with eight letters.
inline bool HasSignature(std::span<const uint8_t> bytes, std::string_view signature) {
  return std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size())
      .starts_with(signature);
}

class SacdSectors {
 public:
  // Finds the size of the sectors by where the master TOC stands; nothing when there is none.
  // The medium outlives the result.
  static std::optional<SacdSectors> Find(sacd_media_t* media);

  // Of one sector in the medium: 2,048 or 2,064 bytes.
  int stride() const { return stride_; }
  bool IsOnMedium(int64_t sector) const;

  // kSacdSectorSize bytes.
  bool ReadOne(int64_t sector, uint8_t* buffer) const;
  // Empty unless all of them come.
  std::vector<uint8_t> Read(int64_t first, int count) const;

 private:
  SacdSectors(sacd_media_t* media, int stride, int header_size)
      : media_(media), stride_(stride), header_size_(header_size) {}
  int64_t PositionOf(int64_t sector) const { return sector * stride_ + header_size_; }

  sacd_media_t* media_;
  int stride_;
  int header_size_;
};

}  // namespace playcore
