/*
 * Unpacks a host's messages, checks their running number and dispatches them as commands, and
 * numbers and writes what goes back. An incoming message passes from OnMessageReceived through
 * HandleRequest and CheckSequence to DispatchCommand. Outgoing JSON goes through Number, which
 * takes the next id and serializes the message. OpenChannel has to come before anything that sends
 * or stops, since those use the channel without testing that it exists.
 */
#include "peerhost/service/transfer_session.h"

#include <utility>

#include "peerhost/commands/command_table.h"
#include "peerhost/commands/topics.h"
#include "peerhost/include/transport_down_detail.h"
#include "peerhost/process/service_state_file.h"
#include "peerhost/records/json_fields.h"

namespace transfer {

TransferSession::TransferSession(NetworkCore core, ServiceObjects service,
                                 std::function<void(TransferSession*)> on_error)
    : SessionContext(std::move(core), std::move(service)),
      on_error_(std::move(on_error)),
      topics_(std::make_unique<Topics>(this)) {}

TransferSession::~TransferSession() = default;

bool TransferSession::OpenChannel(const std::string& name) {
  channel_.emplace(name, IPC::ChannelWin::MODE_SERVER, this);
  return channel_->Connect();
}

void TransferSession::Stop() {
  DropCallbacks();
  channel_->Close();
  topics_->Stop();
}

void TransferSession::OnChannelConnected(int32_t) {
  // The counts start over with each connection, but the ids run on: a greeting sets the receive
  // id, and nothing here touches the send id.
  SetSendCount(0);
  SetReceiveCount(0);
  if (!std::exchange(opened_, true)) topics_->Init();  // a host may say hello twice
}

void TransferSession::OnChannelError() {
  ServiceStateFile::Instance()->SetState(ServiceStateFile::kChannelFailed);
  on_error_(this);
}

void TransferSession::OnMessageReceived(const IPC::Message& message) {
  const auto kind = static_cast<IPC::MessageType>(message.type());
  // These two kinds carry a second string after the JSON. The other accepted kinds have the JSON
  // alone, and their body stays empty.
  const bool has_body = kind == IPC::kCommunicate || kind == IPC::kTransport;
  if (!has_body && kind != IPC::kCommunicationControl && kind != IPC::kTransportControl &&
      kind != IPC::kCloudUploadControl && kind != IPC::kP2PDownloadTestControl) {
    return;
  }
  std::string json;
  std::string body;
  base::PickleIterator values(message);
  // A message that lacks a string it should have is marked as failed and goes no further, so it
  // isn't counted either.
  if (!values.ReadString(&json) || (has_body && !values.ReadString(&body))) {
    message.set_dispatch_error();
    return;
  }
  HandleRequest(kind, json, body);
}

void TransferSession::HandleRequest(IPC::MessageType kind, const std::string& json,
                                    const std::string& body) {
  const std::unique_ptr<base::Value> value = base::JSONReader::Read(json);
  // JSON that doesn't parse, or isn't an object, is dropped before the sequence check. With 7 as
  // the last id, an unreadable 8 leaves the 7, and the 9 after it is reported as a gap.
  if (!value || !value->AsDictionary()) return;
  const Request request{*value->AsDictionary(), body};
  // This kind is recognised by its kind alone: its "type" isn't read, and its number isn't
  // checked.
  if (kind == kP2PTestControl.kind) {
    return DispatchCommand(kP2PTestControl, request, core(), topics_.get());
  }
  const MessageId id(kind, request.Integer("type"));
  if (id.type == 0) return;
  CheckSequence(id, request);
  DispatchCommand(id, request, core(), topics_.get());
}

// A greeting sets the starting id without raising the receive count. For other messages
// NextReceiveId raises both, and a missing number reads as 0. After a greeting with 100, 101 fits.
// If 103 follows, 102 was expected, so the gap is reported and 103 becomes the last id. Then 104
// fits again, and one gap isn't reported twice.
void TransferSession::CheckSequence(MessageId id, const Request& request) {
  const int64_t number = request.Int64("ipcSendId").value_or(0);
  if (id != CC::kGreeting) {
    if (NextReceiveId() == number) return;
    ReportIpcSendIdMismatch();
  }
  SetReceiveId(number);
}

void TransferSession::ReportIpcSendIdMismatch() {
  SendTransportControl(NewMessage(TC::kSendIdMismatch));
}

void TransferSession::SendCommunicationControl(OptionalMessage message) {
  Send(IPC::kCommunicationControl, std::move(message));
}

void TransferSession::SendTransportControl(OptionalMessage message) {
  Send(IPC::kTransportControl, std::move(message));
}

void TransferSession::SendCloudUploadControl(OptionalMessage message) {
  Send(IPC::kCloudUploadControl, std::move(message));
}

void TransferSession::SendP2PDownloadTestControl(OptionalMessage message) {
  Send(IPC::kP2PDownloadTestControl, std::move(message));
}

void TransferSession::SendTransportDownDetail(const base::MD5Digest& hash, bool found,
                                              const zenmo_p2p::TaskState& state) {
  // Doesn't pass through Number, but draws from the same counter, so that the host sees one
  // sequence across all kinds of message.
  channel_->Send(WriteTransportDownDetail({NextSendId(), hash, found, state}));
}

void TransferSession::SendCommunicate(base::DictionaryValue message, std::string_view body,
                                      base::TimeTicks received) {
  // Subtracting the zero tick turns the point in time into a plain number of microseconds.
  SetInt64Field(&message, "stat_RecvTick", (received - base::TimeTicks()).InMicroseconds());
  IPC::Message out = Number(IPC::kCommunicate, std::move(message));
  // The body follows the JSON, the same order in which OnMessageReceived reads the two.
  out.WriteString(body);
  channel_->Send(std::move(out));
}

void TransferSession::Send(IPC::MessageType kind, OptionalMessage message) {
  // An empty message sends nothing and uses up no number, so it leaves no gap for the host.
  if (message) channel_->Send(Number(kind, std::move(*message)));
}

// Takes the id at once, so what it returns must be sent before another message is numbered.
IPC::Message TransferSession::Number(IPC::MessageType kind, base::DictionaryValue message) {
  SetInt64Field(&message, "ipcSendId", NextSendId());
  std::string json;
  base::JSONWriter::Write(message, &json);
  IPC::Message out(kind);
  out.WriteString(json);
  return out;
}

int64_t TransferSession::NextReceiveId() {
  ++receive_count_;
  return ++receive_id_;
}

// Raised before it is returned: from fresh counters the first message gets 1.
int64_t TransferSession::NextSendId() {
  ++send_count_;
  return ++send_id_;
}

}  // namespace transfer
