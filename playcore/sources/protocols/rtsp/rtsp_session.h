// What differs between the kinds of RTSP servers: the set-up, and the file made of the frames.
#pragma once

#include "playcore/sources/protocols/packets/packet_buffer.h"
#include "playcore/sources/protocols/rtsp/rtsp_channel.h"

namespace playcore {

// On the client's thread. The channel, which is connected, and the buffer outlive it.
class RtspSession {
 public:
  RtspSession(RtspChannel* channel, PacketBuffer* buffer) : channel_(channel), buffer_(buffer) {}
  virtual ~RtspSession() = default;

  // From DESCRIBE to PLAY; the file's header is in the buffer then.
  virtual bool Start() = 0;
  // Adds a packet or the header of a further file to the buffer, or finishes. False for a failure.
  virtual bool ReceivePacket() = 0;

  // Of a stream that has stopped without its end message, after so many bytes.
  virtual bool LacksData(int64_t received) const { return received < size_; }

  bool is_finished() const { return is_finished_; }
  // An estimate; 0 when there is none.
  int64_t size() const { return size_; }

 protected:
  RtspChannel* const channel_;
  PacketBuffer* const buffer_;
  bool is_finished_ = false;
  int64_t size_ = 0;
};

}  // namespace playcore
