/*
 * Picks the reader class for a medium's kind and makes it unopened; Open must follow before it has
 * tracks.
 */
#include "playcore/formats/dsd/sacd_reader.h"

#include "playcore/formats/dsd/disc/sacd_disc.h"
#include "playcore/formats/dsd/files/sacd_dsdiff.h"
#include "playcore/formats/dsd/files/sacd_dsf.h"

namespace playcore {

std::unique_ptr<sacd_reader_t> sacd_reader_t::Create(SuperCDMediaKind kind) {
  switch (kind) {
    case kSacdMedia: return std::make_unique<sacd_disc_t>();
    case kDsdiffMedia: return std::make_unique<sacd_dsdiff_t>();
    case kDsfMedia: return std::make_unique<sacd_dsf_t>();
    // kNoSuperCDMedia ends here too, so callers must check for null.
    default: return nullptr;
  }
}

}  // namespace playcore
