#include "peerhost/commands/network/network_notices.h"

#include <arpa/inet.h>

#include "peerhost/commands/network/single_callback_sink.h"
#include "peerhost/records/json_fields.h"

namespace transfer {
namespace {

using zenmo_network::ZNatType;

class NatCheckObserver final : public zenmo::Implements<INatCheckObserver> {
 public:
  explicit NatCheckObserver(std::function<void(ZNatType)> found) : found_(std::move(found)) {}
  void OnNatType(ZNatType type) override { found_(type); }

 private:
  const std::function<void(ZNatType)> found_;
};

// 0 for text that is no address.
uint32_t CheckServerAddress(const Request& request) {
  std::wstring text;
  request.json.GetString("check_server_ip", &text);
  const std::string low_bytes(text.begin(), text.end());
  const in_addr_t address = inet_addr(low_bytes.c_str());
  return address == INADDR_NONE ? 0 : address;
}

}  // namespace

NetworkNotices::NetworkNotices(SessionContext* session) : Topic(session) {
  session->set_http_observer(zenmo::Make<SingleCallbackSink>(
      session->ToListener(base::Bind(&NetworkNotices::SendHttpRequestReport, this))));
}

void NetworkNotices::Init() {
  if (!core().network) return;
  network().SetHttpResultCallback(
      session().ToListener(base::Bind(&NetworkNotices::SendCommandRetryCounts, this)));
}

void NetworkNotices::StartNatCheck(const Request& request) {
  if (!nat_observer_) {
    nat_observer_ = zenmo::Make<NatCheckObserver>(
        session().ToListener(base::Bind(&NetworkNotices::SendNatType, this)));
  }
  network().StartNatCheck(CheckServerAddress(request),
                          static_cast<uint16_t>(request.Integer("check_server_port")),
                          nat_observer_.get());
}

void NetworkNotices::NotifyUploadBandwidth(int32_t figure) {
  SendBandwidth("uploadBandwidth", figure);
}

void NetworkNotices::NotifyDownloadBandwidth(int32_t figure) {
  SendBandwidth("downloadBandwidth", figure);
}

void NetworkNotices::SendBandwidth(std::string_view key, int32_t figure) {
  base::DictionaryValue message = NewMessage(CC::kBandwidth);
  message.SetInteger(key, figure);
  session().SendCommunicationControl(std::move(message));
}

void NetworkNotices::SendNatType(ZNatType type) {
  base::DictionaryValue message = NewMessage(TC::kNatTypeFound);
  message.SetInteger("nat_type", type);
  session().SendTransportControl(std::move(message));
}

void NetworkNotices::SendCommandRetryCounts(bool result, const std::vector<int32_t>& counts) {
  base::ListValue commands;
  for (int32_t count : counts) {
    base::DictionaryValue command;
    command.SetInteger("retryCount", count);
    commands.Append(std::move(command));
  }
  base::DictionaryValue message = NewMessage(CC::kCommandRetryCounts);
  message.SetInteger("result", result ? 1 : 0);
  message.Set("commandRetry", std::move(commands));
  session().SendCommunicationControl(std::move(message));
}

void NetworkNotices::SendHttpRequestReport(const zenmo_network::NetQualityStatData& quality) {
  base::DictionaryValue message = NewMessage(TC::kHttpRequestReport);
  message.SetString("domain", quality.host);
  message.SetInteger("state", quality.success);
  message.SetInteger("fs", quality.resultClass);
  message.SetString("para", quality.detail);
  SetInt64Field(&message, "delay", quality.elapsed);
  message.SetInteger("serid", 0);
  message.SetString("serip", quality.remoteAddress);
  SetInt64Field(&message, "acttime", quality.startTime);
  message.SetInteger("protocol", quality.scheme);
  session().SendTransportControl(std::move(message));
}

}  // namespace transfer
