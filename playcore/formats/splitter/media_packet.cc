/*
 * Builds a packet around its own buffer, either filled with a copy of the payload or only given
 * room. With no payload and no positive length the buffer stays empty.
 */
#include "playcore/formats/splitter/media_packet.h"

namespace playcore {

MediaPacket::MediaPacket(int32_t stream_number, const void* payload, int32_t length, int64_t start,
                         int64_t stop, bool sync_point, bool discontinuity, bool time_stamp_valid)
    : stream_number(stream_number),
      discontinuity(discontinuity),
      sync_point(sync_point),
      time_stamp_valid(time_stamp_valid),
      start(start),
      stop(stop) {
  if (payload) {
    data.Assign(payload, length);
  } else if (length > 0) {
    data.Reset(length);
  }
}

}  // namespace playcore
