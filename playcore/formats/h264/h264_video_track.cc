/*
 * Takes profile, level and length size from the head of a decoder configuration record and keeps
 * the whole as codec_private, from which GetDecoderConfig later draws the parameter sets.
 */
#include "playcore/formats/h264/h264_video_track.h"

#include "common/avc_record.h"

namespace playcore {
namespace {

constexpr size_t kRecordHead = 5;

}  // namespace

H264VideoTrack::H264VideoTrack(int32_t stream_number) : VideoTrack(stream_number) {
  fourcc = "AVC1";
}

void H264VideoTrack::SetRecord(std::span<const uint8_t> record) {
  // Nothing is set for a record that ends with its head.
  if (record.size() <= kRecordHead) return;
  SetCodecId("V_MPEG4/ISO/AVC");
  SetCodecPrivate(record.data(), static_cast<int32_t>(record.size()));
  profile = record[1];
  level = record[3];
  flags = (record[4] & 3) + 1;  // bytes of the length before each unit of a picture
}

bool H264VideoTrack::GetDecoderConfig(std::vector<uint8_t>& config) {
  return zenmo::AppendAvcParameterSets(
      {codec_private.data(), static_cast<size_t>(codec_private.length())}, &config);
}

}  // namespace playcore
