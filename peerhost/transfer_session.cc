#include "peerhost/transfer_session.h"

#include "peerhost/json_fields.h"
#include "peerhost/network_config_json.h"
#include "peerhost/service_state_file.h"

namespace transfer {
namespace {

// "type" of messages. Each kind of message counts its own.
enum CommunicationControlType {
  kGreeting = 1,
  kLocalNetwork = 5,
  kInitialise = 18,
  kNetworkStatus = 51,
};
enum TransportControlType {
  kP2PReady = 8,
  kSendIdMismatch = 99,
};
constexpr int kReply = 74;

base::DictionaryValue NewMessage(int type) {
  base::DictionaryValue message;
  message.SetInteger("type", type);
  return message;
}

}  // namespace

TransferSession::TransferSession(const NetworkCore& core,
                                 std::function<void(TransferSession*)> on_error)
    : core_(core),
      on_error_(std::move(on_error)),
      loop_(base::MessageLoop::current()->task_runner()) {}

bool TransferSession::OpenChannel(const std::string& name) {
  channel_.emplace(name, IPC::ChannelWin::MODE_SERVER, this);
  return channel_->Connect();
}

void TransferSession::OnChannelConnected(int32_t) {
  SetSendCount(0);
  SetReceiveCount(0);
}

void TransferSession::OnChannelError() {
  ServiceStateFile::Instance()->SetState(ServiceStateFile::kChannelFailed);
  on_error_(this);
}

void TransferSession::OnMessageReceived(const IPC::Message& message) {
  const uint32_t kind = message.type();
  const bool has_body = kind == IPC::kCommunicate || kind == IPC::kTransport;
  if (!has_body && kind != IPC::kCommunicationControl && kind != IPC::kTransportControl &&
      kind != IPC::kCloudUploadControl) {
    return;
  }
  std::string json;
  std::string body;
  base::PickleIterator values(message);
  if (!values.ReadString(&json) || (has_body && !values.ReadString(&body))) {
    message.set_dispatch_error();
    return;
  }
  HandleRequest(kind, json);
}

void TransferSession::HandleRequest(uint32_t kind, const std::string& json) {
  const std::unique_ptr<base::Value> value = base::JSONReader::Read(json);
  const base::DictionaryValue* const request = value ? value->AsDictionary() : nullptr;
  int type = 0;
  if (!request || !request->GetInteger("type", &type) || type == 0) return;
  const bool is_control = kind == IPC::kCommunicationControl;
  CheckSequence(is_control && type == kGreeting, *request);
  if (is_control) HandleCommunicationControl(type, *request);
}

void TransferSession::HandleCommunicationControl(int type, const base::DictionaryValue& message) {
  switch (type) {
    case kGreeting: return OnGreeting();
    case kInitialise: return StartNetworkCore(message);
  }
}

void TransferSession::CheckSequence(bool is_greeting, const base::DictionaryValue& message) {
  int64_t id;
  if (!GetInt64Field(&message, "ipcSendId", &id)) id = 0;
  if (!is_greeting) {
    if (NextReceiveId() == id) return;
    ReportIpcSendIdMismatch();
  }
  SetReceiveId(id);
}

void TransferSession::ReportIpcSendIdMismatch() {
  SendTransportControl(NewMessage(kSendIdMismatch));
}

void TransferSession::OnGreeting() {
  if (core_.network->IsStarted()) {
    const bool is_lost = core_.network->GetNetworkAliveState() == 1;
    SendNetworkStatus(is_lost ? zenmo_network::kNetworkLost : zenmo_network::kNetworkReady);
  }
  if (core_.p2p && core_.p2p->IsReady()) SendP2PReady();
}

void TransferSession::StartNetworkCore(const base::DictionaryValue& message) {
  zenmo_network::NetworkConfig config;
  core_.network->GetConfig(&config);
  ReadNetworkConfig(message, &config);
  core_.network->SetConfig(config);  // keeps its port when it refuses this one
  if (!core_.network->Start()) SendNetworkStatus(zenmo_network::kStartFailed);
}

void TransferSession::SendNetworkStatus(int32_t status) {
  base::DictionaryValue state = NewMessage(kNetworkStatus);
  state.SetInteger("status", status);
  SendCommunicationControl(std::move(state));

  base::DictionaryValue local = NewMessage(kLocalNetwork);
  local.SetInteger("ip", static_cast<int32_t>(core_.network->GetLocalIP()));
  local.SetInteger("port", core_.network->GetLocalPort());
  SendCommunicationControl(std::move(local));

  if (core_.keys) core_.keys->SetSuspended(status);
}

void TransferSession::SendP2PReady() { SendTransportControl(NewMessage(kP2PReady)); }

void TransferSession::SendCommunicationControl(OptionalMessage message) {
  Post(IPC::kCommunicationControl, std::move(message));
}

void TransferSession::SendTransportControl(OptionalMessage message) {
  Post(IPC::kTransportControl, std::move(message));
}

void TransferSession::SendCloudUploadControl(OptionalMessage message) {
  Post(IPC::kCloudUploadControl, std::move(message));
}

void TransferSession::SendCommunicate(base::DictionaryValue message, std::string_view body,
                                      base::TimeTicks received) {
  SetInt64Field(&message, "stat_RecvTick", (received - base::TimeTicks()).InMicroseconds());
  IPC::Message out = Number(IPC::kCommunicate, std::move(message));
  out.WriteString(body);
  channel_->Send(std::move(out));
}

TransferSession::OptionalMessage TransferSession::MakeReply(const base::DictionaryValue& request) {
  int64_t serial;
  if (!GetInt64Field(&request, "serialID", &serial)) return std::nullopt;
  base::DictionaryValue reply = NewMessage(kReply);
  SetInt64Field(&reply, "serialID", serial);
  return reply;
}

void TransferSession::Post(IPC::MessageType type, OptionalMessage message) {
  if (!message) return;
  loop_->PostTask(FROM_HERE, base::Bind(&TransferSession::Send, weak_factory_.GetWeakPtr(), type,
                                        std::move(*message)));
}

void TransferSession::Send(IPC::MessageType type, const base::DictionaryValue& message) {
  channel_->Send(Number(type, message));
}

// Only when it leaves does a message get its number.
IPC::Message TransferSession::Number(IPC::MessageType type, base::DictionaryValue message) {
  SetInt64Field(&message, "ipcSendId", NextSendId());
  std::string json;
  base::JSONWriter::Write(message, &json);
  IPC::Message out(type);
  out.WriteString(json);
  return out;
}

int64_t TransferSession::NextReceiveId() {
  ++receive_count_;
  return ++receive_id_;
}

int64_t TransferSession::NextSendId() {
  ++send_count_;
  return ++send_id_;
}

}  // namespace transfer
