// One message between a host and the transfer service: a header of 16 bytes and
// pickled values.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/pickle.h"

namespace IPC {

// The class is in the high half, a line in the low one.
enum MessageType : uint32_t {
  kHello = 0x0000FFFF,                   // process id; the first message of each side
  kListenConnect = 0x00710008,           // nothing that is read
  kListenConnectReply = 0x0071000B,      // name of the new session's channel
  kCommunicationControl = 0x007200D4,    // JSON
  kCommunicate = 0x007200D7,             // JSON, body
  kTransportControl = 0x007200DA,        // JSON
  kTransport = 0x007200DD,               // JSON, body
  kCloudUploadControl = 0x007200E0,      // JSON
  kP2PDownloadTestControl = 0x007200E2,  // JSON
  kTransportDownDetail = 0x007200E5,     // a binary record
};

class Message : public base::Pickle {
 public:
  // To be sent, with an empty payload. Any thread may make one.
  explicit Message(MessageType type);
  // Received: a view of bytes that hold one complete message.
  explicit Message(std::string_view bytes) : Pickle(bytes, kHeaderSize) {}

  // How long the message is that begins here, or 0 when it isn't all there yet.
  static size_t CompleteLength(std::string_view bytes);

  uint32_t type() const { return HeaderWord(8); }
  // For the channel itself; listeners never see one.
  bool is_internal() const;

  // Set by a listener that can't read the payload.
  void set_dispatch_error() const { dispatch_error_ = true; }
  bool dispatch_error() const { return dispatch_error_; }

 private:
  static constexpr size_t kHeaderSize = 16;

  uint32_t HeaderWord(size_t offset) const;

  mutable bool dispatch_error_ = false;
};

}  // namespace IPC
