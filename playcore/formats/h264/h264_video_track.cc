#include "playcore/formats/h264/h264_video_track.h"

namespace playcore {
namespace {

constexpr size_t kRecordHead = 5;

// A count, then so many sets.
bool AppendSets(std::span<const uint8_t>* record, uint8_t count_mask,
                std::vector<uint8_t>* config) {
  if (record->empty()) return false;
  int count = record->front() & count_mask;
  *record = record->subspan(1);
  for (; count > 0; --count) {
    if (record->size() < 2) return false;
    const size_t size = 2 + ((*record)[0] << 8 | (*record)[1]);
    if (size > record->size()) return false;
    config->insert(config->end(), record->begin(), record->begin() + size);
    *record = record->subspan(size);
  }
  return true;
}

}  // namespace

H264VideoTrack::H264VideoTrack(int32_t stream_number) : VideoTrack(stream_number) {
  fourcc = "AVC1";
}

void H264VideoTrack::SetRecord(std::span<const uint8_t> record) {
  if (record.size() <= kRecordHead) return;
  SetCodecId("V_MPEG4/ISO/AVC");
  SetCodecPrivate(record.data(), static_cast<int32_t>(record.size()));
  profile = record[1];
  level = record[3];
  flags = (record[4] & 3) + 1;  // bytes of the length before each unit of a picture
}

bool H264VideoTrack::GetDecoderConfig(std::vector<uint8_t>& config) {
  std::span<const uint8_t> record(codec_private.data(), codec_private.length());
  if (record.size() <= kRecordHead) return false;
  record = record.subspan(kRecordHead);
  return AppendSets(&record, 0x1F, &config) && AppendSets(&record, 0xFF, &config);
}

}  // namespace playcore
