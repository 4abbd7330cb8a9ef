#include "playcore/sources/protocols/mms/mms_frame.h"

#include "platform/base/fields.h"
#include "playcore/sources/protocols/packets/receive.h"

namespace playcore {
namespace {

// Every frame has its type, its length, and the first four of the bytes that the length counts.
constexpr int kHeadSize = 8;
constexpr int kCountedInHead = 4;
// Of the eight bytes before the payload of a header or data frame.
constexpr int kRestOfDataHeader = 4;

}  // namespace

std::optional<MmsFrame> MmsFrame::Read(Connection* connection) {
  while (const std::optional<std::string> head = Receive(connection, kHeadSize)) {
    base::LittleEndianReader fields(*head);
    const std::string_view name = fields.Bytes(2);
    if (name == "$C") return MmsFrame{kStreamChange};
    if (name == "$E") return MmsFrame{kEnd};
    const bool is_data = name == "$D" || name == "\xA4\x44";
    if (!is_data && name != "$H" && name != "$M") {
      connection->PushBack(*head);
      return MmsFrame{head->starts_with("HTTP") ? kResponse : kOther};
    }
    const auto rest = Receive(connection, fields.Number<uint16_t>() - kCountedInHead);
    if (!rest) break;
    if (name == "$M") continue;
    if (rest->size() < kRestOfDataHeader) break;
    return MmsFrame{is_data ? kData : kHeader, rest->substr(kRestOfDataHeader)};
  }
  return std::nullopt;
}

}  // namespace playcore
