// What a container hands out: a piece of one elementary stream.
#pragma once

#include <cstdint>
#include <limits>
#include <list>

#include "platform/base/ref_counted.h"
#include "playcore/formats/splitter/byte_buffer.h"

namespace playcore {

// Made on the demultiplexing thread, released on a delivery thread. Times are
// in units of 100 ns.
class MediaPacket : public base::RefCountedThreadSafe<MediaPacket> {
 public:
  // The start of a packet that has no time.
  static constexpr int64_t kNoTime = std::numeric_limits<int64_t>::min();

  // Copies the data. With a null pointer it only makes room for `length`
  // bytes, and the caller fills data.TakeWritable().
  MediaPacket(int32_t stream_number, const void* payload, int32_t length, int64_t start,
              int64_t stop, bool sync_point, bool discontinuity, bool time_stamp_valid);

  const int32_t stream_number;  // of the track, and of the pin that carries it
  bool discontinuity;
  bool sync_point;
  // False when the times are made up, and the output pin may know better ones.
  bool time_stamp_valid;
  bool is_last = false;  // of its stream, where the container knows
  int64_t start;
  int64_t stop;
  ByteBuffer data;

 protected:
  friend class base::RefCountedThreadSafe<MediaPacket>;
  virtual ~MediaPacket() = default;
};

// Containers append, splitters take from the front.
using PacketList = std::list<scoped_refptr<MediaPacket>>;

}  // namespace playcore
