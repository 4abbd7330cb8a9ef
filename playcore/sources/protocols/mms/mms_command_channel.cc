/*
 * Packs commands for an MMS server and sorts out what it sends back, where command replies and
 * stream packets share one connection. Next gets each message from ReceiveMessage and answers
 * pings on the way, so callers don't see them. Ask is a Send followed by one Next, and therefore
 * fits only where no packets are expected before the reply.
 */
#include "playcore/sources/protocols/mms/mms_command_channel.h"

#include "platform/base/encodings.h"
#include "platform/base/fields.h"
#include "playcore/sources/protocols/packets/receive.h"

namespace playcore {
namespace {

constexpr uint32_t kMarker = 0xB00BFACE;
constexpr uint16_t kToServer = 3;
constexpr int kHeadSize = 8;
constexpr size_t kLongestText = 499;

}  // namespace

bool MmsCommandChannel::Send(MmsCommand command, uint32_t prefix1, uint32_t prefix2,
                             std::string_view payload) {
  // Payloads are padded to units of eight bytes: 10 bytes make 2 units, with 6 zeros at the end.
  const size_t units = (payload.size() + 7) / 8;
  base::LittleEndianWriter message;
  // The three lengths must agree. With 2 payload units, 48 is the number of bytes behind "MMS ", 6
  // is the same in units, and 4 counts the units from its own field on.
  message.U32(1).U32(kMarker).U32(8 * units + 32).Bytes("MMS ");
  message.U32(units + 4).U32(sequence_++).Zeros(8);  // no time stamp
  message.U32(units + 2).U16(static_cast<uint16_t>(command)).U16(kToServer);
  message.U32(prefix1).U32(prefix2).Bytes(payload).Zeros(8 * units - payload.size());
  return connection_->Send(message.bytes());
}

bool MmsCommandChannel::Ask(MmsCommand command, uint32_t prefix1, uint32_t prefix2,
                            std::string_view payload) {
  if (!Send(command, prefix1, prefix2, payload)) return false;
  const std::optional<MmsMessage> reply = Next();
  return reply && reply->kind == MmsMessage::kCommand;
}

std::optional<MmsMessage> MmsCommandChannel::Next() {
  for (;;) {
    std::optional<MmsMessage> message = ReceiveMessage();
    if (!message || message->command != MmsCommand::kPing) return message;
    // If the server is gone, what it has sent is still to be read.
    Send(MmsCommand::kPing, 0, 0, "");
  }
}

std::optional<MmsMessage> MmsCommandChannel::ReceiveMessage() {
  const std::optional<std::string> head = Receive(connection_, kHeadSize);
  if (!head) return std::nullopt;
  // The fifth byte tells packets from commands: in a command it is the marker's lowest byte, 0xCE,
  // which is neither packet kind.
  const auto kind = static_cast<MmsMessage::Kind>((*head)[4]);
  if (kind == MmsMessage::kHeaderPacket || kind == MmsMessage::kDataPacket) {
    // The length includes the head that is already read: 1000 leaves 992 bytes to receive.
    const int length = base::LittleEndianReader(*head).Skip(6).Number<uint16_t>();
    std::optional<std::string> packet = Receive(connection_, length - kHeadSize);
    if (!packet) return std::nullopt;
    return MmsMessage{.kind = kind, .packet = std::move(*packet)};
  }

  // The marker is checked before the length behind it is read and used.
  if (base::LittleEndianReader(*head).Skip(4).Number<uint32_t>() != kMarker) return std::nullopt;
  const std::optional<std::string> length_and_seal = Receive(connection_, 8);
  if (!length_and_seal) return std::nullopt;
  const auto body =
      Receive(connection_, base::LittleEndianReader(*length_and_seal).Number<uint32_t>());
  if (!body) return std::nullopt;
  base::LittleEndianReader fields(*body);
  // Twenty bytes precede the command: the length in units, the sequence number, eight bytes of
  // time stamp and the second length.
  const auto command = static_cast<MmsCommand>(fields.Skip(20).Number<uint16_t>());
  if (!fields.ok()) return std::nullopt;
  return MmsMessage{MmsMessage::kCommand, command};
}

std::string MmsText(std::string_view text) {
  base::LittleEndianWriter units;
  for (char16_t unit : base::WideToUTF16(base::SysNativeMBToWide(text)).substr(0, kLongestText)) {
    units.U16(unit);
  }
  // The zero comes on top of the limit, so the longest result has 499 * 2 + 2 = 1000 bytes.
  return units.U16(0).bytes();
}

}  // namespace playcore
