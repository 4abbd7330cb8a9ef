#include "nettrans/neighbourhood/relay/relay_datagrams.h"

#include "common/memory_reader.h"
#include "nettrans/neighbourhood/packet_fields.h"
#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

constexpr size_t kPrefixSize = 3;
constexpr size_t kLargestBody = 1390;

constexpr uint16_t kReceiptCommand = 281;
constexpr uint16_t kAnnouncementCommand = 66;
constexpr uint16_t kNoCandidates = 145;

// False when the bytes end before the last field does.
template <class... Fields>
bool ReadFields(zenmo::MemoryReader& reader, Fields*... fields) {
  return (... && (reader.Read(fields, sizeof(*fields)) == sizeof(*fields)));
}

uint8_t RandomByte() { return static_cast<uint8_t>(base::RandInt(0, 99)); }

}  // namespace

std::optional<RelayDatagram> RelayDatagram::Parse(std::span<const uint8_t> bytes) {
  zenmo::MemoryReader reader(bytes.data(), bytes.size());
  RelayDatagram datagram{};
  uint16_t command = 0;
  if (!ReadFields(reader, &command, &datagram.kind)) return std::nullopt;
  switch (datagram.kind) {
    case kCheckReply1:
    case kCheckReply2: return datagram;
    case kRegister:
    case kAccepted:
    case kClosing:
    case kKeepAlive:
    case kKeepAliveAnswer:
      if (!ReadFields(reader, &datagram.sender_user)) break;
      return datagram;
    case kToUser: {
      uint16_t length = 0;
      if (!ReadFields(reader, &datagram.target_user, &datagram.sender_user, &length)) break;
      if (length > bytes.size() - reader.position()) break;
      datagram.data = bytes.subspan(reader.position(), length);
      return datagram;
    }
    case kToAddress:
      if (!ReadFields(reader, &datagram.target.ip, &datagram.target.port, &datagram.target_user)) {
        break;
      }
      datagram.data = bytes.subspan(reader.position());
      return datagram;
  }
  return std::nullopt;
}

std::vector<uint8_t> RelayDatagram::Build() const {
  std::vector<uint8_t> bytes;
  if (kind == kToUser) {
    bytes = PackFields(kRelayCommand, kind, target_user, sender_user,
                       static_cast<uint16_t>(data.size()), data);
  } else if (kind == kToAddress) {
    bytes = PackFields(kRelayCommand, kind, target.ip, target.port, target_user, data);
  } else {
    bytes = PackFields(kRelayCommand, kind, sender_user);
  }
  if (IsTooLong(bytes)) bytes.clear();
  return bytes;
}

bool RelayDatagram::IsTooLong(std::span<const uint8_t> bytes) {
  return bytes.size() > kPrefixSize + kLargestBody;
}

std::vector<uint8_t> BuildReceipt(int32_t client_version, bool found,
                                  std::span<const uint8_t> data) {
  return PackFields(kReceiptCommand, client_version, uint8_t{found}, data);
}

std::vector<uint8_t> BuildAnnouncement(uint32_t user_id, int32_t nat_type,
                                       zenmo::SocketAddress relay) {
  return PackFields(kAnnouncementCommand, user_id, nat_type, relay.ip, relay.port);
}

std::vector<uint8_t> BuildCandidateRequest(int32_t client_version, uint32_t user_id) {
  return PackFields(kCandidateCommand, static_cast<uint16_t>(client_version), user_id, RandomByte(),
                    RandomByte(), RandomByte());
}

std::optional<std::vector<zenmo::SocketAddress>> ParseCandidates(std::span<const uint8_t> answer) {
  zenmo::MemoryReader reader(answer.data(), answer.size());
  uint16_t status = 0;
  if (!ReadFields(reader, &status) || status == kNoCandidates) return std::nullopt;
  std::vector<zenmo::SocketAddress> candidates;
  zenmo::SocketAddress entry;
  while (candidates.size() < kCandidatesInAnswer && ReadFields(reader, &entry.ip, &entry.port)) {
    candidates.push_back(entry);
  }
  return candidates;
}

}  // namespace zenmo_network::detail
