// The commands and packets of MMS over TCP, as they travel on its connection.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "playcore/sources/protocols/transport/connection.h"

namespace playcore {

enum class MmsCommand : uint16_t {
  kConnect = 0x01,
  kConnectFunnel = 0x02,
  kOpenFile = 0x05,
  kStartPlaying = 0x07,
  kReadHeader = 0x15,
  kPing = 0x1B,
  kEndOfStream = 0x1E,
  kStreamSwitch = 0x33,
};

struct MmsMessage {
  // A packet repeats the play incarnation of the request that it answers.
  enum Kind : uint8_t { kCommand = 0, kHeaderPacket = 2, kDataPacket = 4 };

  Kind kind;
  MmsCommand command = {};
  std::string packet = {};
};

// On the client's thread. The connection outlives it.
class MmsCommandChannel {
 public:
  explicit MmsCommandChannel(Connection* connection) : connection_(connection) {}

  bool Send(MmsCommand command, uint32_t prefix1, uint32_t prefix2, std::string_view payload);
  // Sends, and waits for the reply: any command will do.
  bool Ask(MmsCommand command, uint32_t prefix1, uint32_t prefix2, std::string_view payload);
  // The next message but for pings, which are answered. Nothing for one that is damaged.
  std::optional<MmsMessage> Next();

 private:
  std::optional<MmsMessage> ReceiveMessage();

  Connection* const connection_;
  uint32_t sequence_ = 0;
};

// As commands hold text: 499 units of UTF-16 at most, and a zero. The text is of an unknown
// code page.
std::string MmsText(std::string_view text);

}  // namespace playcore
