// The client for "mmst", and the last resort for "mms".
#pragma once

#include "playcore/sources/protocols/mms/mms_command_channel.h"
#include "playcore/sources/protocols/packets/asf_header.h"
#include "playcore/sources/protocols/packets/packet_buffer.h"
#include "playcore/sources/protocols/protocol_stream.h"

namespace playcore {

// Gives an ASF file: the header, then the packets of one audio and one video stream, padded.
class MmsTcpStream : public ProtocolStream {
 public:
  using ProtocolStream::ProtocolStream;

  bool Start() override;
  int Read(void* buffer, int size) override;
  bool IsIncomplete(int64_t received) const override { return !is_finished_ && received < size_; }

 private:
  bool OpenFile();
  std::optional<std::string> FetchHeader();
  bool Play(const std::string& header_bytes);
  bool SwitchStreams(const AsfHeader& header);
  bool ReceivePacket();

  Connection connection_{stop_};
  MmsCommandChannel channel_{&connection_};
  PacketBuffer buffer_;
  size_t packet_size_ = 0;
};

}  // namespace playcore
