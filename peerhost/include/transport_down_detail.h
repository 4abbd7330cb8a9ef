// The message IPC::kTransportDownDetail, which tells a host how one download task stands.
//
// Its payload is pickled: numbers with their lowest byte first, each value filled up to a
// multiple of 4 bytes.
//    0  send id     8 bytes; counted together with the "ipcSendId" of the JSON messages
//    8  hash        16 bytes
//   24  found       4 bytes, 0 or 1
//   28  the task's state, which is zeros when it wasn't found:
//       hash        16 bytes
//       fileName    a count of 4 bytes, and as many UTF-16 units
//       fileID      4 bytes
//       fileSize    8 bytes
//       downType    4 bytes
//       status      4 bytes
#pragma once

#include <optional>

#include "nettrans/include/p2p_records/task_records.h"
#include "peerhost/include/message.h"

namespace transfer {

struct TransportDownDetail {
  int64_t send_id = 0;
  base::MD5Digest hash{};
  bool found = false;
  zenmo_p2p::TaskState state;
};

inline IPC::Message WriteTransportDownDetail(const TransportDownDetail& detail) {
  IPC::Message message(IPC::kTransportDownDetail);
  message.WriteInt64(detail.send_id);
  message.WriteBytes(detail.hash.a, sizeof(detail.hash.a));
  message.WriteBool(detail.found);
  const zenmo_p2p::TaskState& state = detail.state;
  message.WriteBytes(state.hash.a, sizeof(state.hash.a));
  message.WriteWString(state.fileName);
  message.WriteInt(state.fileID);
  message.WriteInt64(state.fileSize);
  message.WriteInt(state.downType);
  message.WriteInt(state.status);
  return message;
}

// None when the payload is too short.
inline std::optional<TransportDownDetail> ReadTransportDownDetail(const IPC::Message& message) {
  TransportDownDetail detail;
  zenmo_p2p::TaskState& state = detail.state;
  base::PickleIterator values(message);
  const bool whole =
      values.ReadInt64(&detail.send_id) && values.ReadBytes(detail.hash.a, sizeof(detail.hash.a)) &&
      values.ReadBool(&detail.found) && values.ReadBytes(state.hash.a, sizeof(state.hash.a)) &&
      values.ReadWString(&state.fileName) && values.ReadInt(&state.fileID) &&
      values.ReadInt64(&state.fileSize) && values.ReadInt(&state.downType) &&
      values.ReadInt(&state.status);
  return whole ? std::optional(std::move(detail)) : std::nullopt;
}

}  // namespace transfer
