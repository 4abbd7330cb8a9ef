/*
 * Flattens an H.264 configuration record into a run of parameter sets, and builds a record from
 * such a run. Both ways cut the sets off with TakeSet, which moves the caller's view forward and
 * checks each length against what is left. In a record, five bytes of head come before the
 * sequence sets and the picture sets, each list behind a count of one byte.
 */
#include "common/avc_record.h"

namespace zenmo {
namespace {

using Bytes = std::span<const uint8_t>;

constexpr size_t kRecordHead = 5;
constexpr uint8_t kMostSequenceSets = 0x1F;
constexpr uint8_t kMostPictureSets = 0xFF;
constexpr int kSequenceSetUnit = 7;

// With its length. Empty when it is cut off.
Bytes TakeSet(Bytes* bytes) {
  if (bytes->size() < 2) return {};
  // The two length bytes count too: 00 04 makes a set of 6 bytes. A whole set is thus never empty,
  // which leaves empty free to mean failure.
  const size_t size = 2 + ((*bytes)[0] << 8 | (*bytes)[1]);
  if (size > bytes->size()) return {};
  const Bytes set = bytes->first(size);
  *bytes = bytes->subspan(size);
  return set;
}

// A count, then so many sets.
bool AppendSets(Bytes* record, uint8_t count_mask, std::vector<uint8_t>* sets) {
  if (record->empty()) return false;
  int count = record->front() & count_mask;
  *record = record->subspan(1);
  for (; count > 0; --count) {
    const Bytes set = TakeSet(record);
    if (set.empty()) return false;
    sets->insert(sets->end(), set.begin(), set.end());
  }
  return true;
}

}  // namespace

// On failure, the sets read before the cut stay in `sets`.
bool AppendAvcParameterSets(Bytes record, std::vector<uint8_t>* sets) {
  if (record.size() <= kRecordHead) return false;
  record = record.subspan(kRecordHead);
  return AppendSets(&record, kMostSequenceSets, sets) &&
         AppendSets(&record, kMostPictureSets, sets);
}

std::optional<std::vector<uint8_t>> MakeAvcRecord(Bytes sets, uint32_t profile, uint32_t level,
                                                  uint32_t length_size) {
  if (length_size < 1 || length_size > 4) return std::nullopt;
  // Each list begins with its count.
  std::vector<uint8_t> sequence_sets{0}, picture_sets{0};
  while (!sets.empty()) {
    const Bytes set = TakeSet(&sets);
    if (set.empty()) return std::nullopt;
    // The type is in the low five bits of the first byte behind the length: 0x67 gives 7, a
    // sequence set, and 0x68 gives 8.
    const bool of_sequence = set.size() > 2 && (set[2] & 0x1F) == kSequenceSetUnit;
    std::vector<uint8_t>& list = of_sequence ? sequence_sets : picture_sets;
    // Compares the count before this set is added, so the 32nd sequence set or the 256th picture
    // set fails.
    if (list[0]++ == (of_sequence ? kMostSequenceSets : kMostPictureSets)) return std::nullopt;
    list.insert(list.end(), set.begin(), set.end());
  }
  sequence_sets[0] |= 0xE0;  // reserved bits are ones
  std::vector<uint8_t> record{1, static_cast<uint8_t>(profile), 0, static_cast<uint8_t>(level),
                              static_cast<uint8_t>(0xFC | (length_size - 1))};
  for (const auto& list : {sequence_sets, picture_sets}) {
    for (uint8_t byte : list) record.push_back(byte);
  }
  return record;
}

}  // namespace zenmo
