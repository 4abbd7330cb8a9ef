#include "peerhost/commands/session_context.h"

#include "peerhost/records/json_fields.h"
#include "platform/base/message_loop.h"

namespace transfer {

base::DictionaryValue NewMessage(MessageId id) {
  base::DictionaryValue message;
  message.SetInteger("type", id.type);
  return message;
}

OptionalMessage MakeReply(const Request& request) {
  const std::optional<int64_t> serial = request.Serial();
  if (!serial) return std::nullopt;
  base::DictionaryValue reply;
  reply.SetInteger("type", kReplyType);
  SetInt64Field(&reply, "serialID", *serial);
  return reply;
}

SessionContext::SessionContext(NetworkCore core, ServiceObjects service)
    : core_(std::move(core)),
      service_(std::move(service)),
      callbacks_(base::MessageLoop::current()->task_runner()) {}

}  // namespace transfer
