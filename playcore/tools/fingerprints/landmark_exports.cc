/*
 * Exports the landmarks as plain functions around a handle with two analysers on staggered grids.
 * Each chunk goes through both, and their merged records are packed into the caller's buffer.
 * State carries over from chunk to chunk, so another recording needs InitAFprinter first.
 */
#include <algorithm>
#include <utility>

#include "common/little_endian.h"
#include "platform/base/native_library.h"
#include "playcore/include/fingerprints.h"
#include "playcore/tools/fingerprints/landmark_analyzer.h"

using playcore::FingerprintRecord;
using playcore::LandmarkAnalyzer;

// Two analysers, whose frames lie half a hop apart.
struct AFprinter {
  LandmarkAnalyzer first;
  LandmarkAnalyzer second;
  bool offset_pending = true;  // the second has yet to skip that half
};

namespace {

constexpr int kLongestDroppedChunk = 400;
constexpr int kRecordBytes = 6;

// Sorted, and each once.
std::vector<FingerprintRecord> FindRecords(AFprinter* printer, std::span<const int16_t> samples) {
  // 256 samples for the first chunk, 0 for later ones. The subspan below needs that many, which
  // the limit of 400 in ComputeAFprints ensures.
  const int shift = std::exchange(printer->offset_pending, false) ? LandmarkAnalyzer::kHop / 2 : 0;
  std::vector<FingerprintRecord> records;
  printer->first.Process(samples, &records);
  printer->second.Process(samples.subspan(shift), &records);
  // std::unique drops only neighbours, so equal records must be brought together first.
  std::ranges::sort(records, playcore::FingerprintRecordLess);
  records.erase(std::unique(records.begin(), records.end()), records.end());
  return records;
}

}  // namespace

ZENMO_EXPORT AFprinter* CreateAFprinter() { return new AFprinter; }

ZENMO_EXPORT void InitAFprinter(AFprinter* handle) {
  if (!handle) return;
  handle->first.Reset();
  handle->second.Reset();
  handle->offset_pending = true;
}

ZENMO_EXPORT void ComputeAFprints(AFprinter* handle, const int16_t* pcm, int count, void* out,
                                  int* out_bytes) {
  if (!out_bytes || *out_bytes <= 0) return;
  // On entry this is the room, on return the bytes written, so each return below leaves a true
  // count.
  const int capacity = std::exchange(*out_bytes, 0);
  if (!handle || !pcm || !out || count <= kLongestDroppedChunk) return;
  for (const FingerprintRecord& record : FindRecords(handle, std::span(pcm, count))) {
    // Only whole records are written: 20 bytes of room take three, and the rest are dropped.
    if (capacity - *out_bytes < kRecordBytes) return;
    uint8_t* place = static_cast<uint8_t*>(out) + *out_bytes;
    zenmo::WriteLittleEndian(place, record.hash);
    zenmo::WriteLittleEndian(place + sizeof(record.hash), record.time);
    *out_bytes += kRecordBytes;
  }
}

ZENMO_EXPORT void DestroyAFprinter(AFprinter* handle) { delete handle; }
