#include "peerhost/commands/network/network_notices.h"

#include <arpa/inet.h>

#include "peerhost/records/json_fields.h"

namespace transfer {
namespace {

// 0 for text that is no address.
uint32_t CheckServerAddress(const Request& request) {
  std::wstring text;
  request.json.GetString("check_server_ip", &text);
  const std::string low_bytes(text.begin(), text.end());
  const in_addr_t address = inet_addr(low_bytes.c_str());
  return address == INADDR_NONE ? 0 : address;
}

}  // namespace

void NetworkNotices::StartNatCheck(const Request& request) {
  ++nat_checks_;
  if (!network().IsStarted()) return OnNatTypeFound(zenmo_network::NT_UNKNOWN);
  network().StartNatCheck(CheckServerAddress(request),
                          static_cast<uint16_t>(request.Integer("check_server_port")),
                          session().service().nat_observer.get());
}

void NetworkNotices::OnNatTypeFound(zenmo_network::ZNatType type) {
  for (; nat_checks_ > 0; --nat_checks_) {
    base::DictionaryValue message = NewMessage(TC::kNatTypeFound);
    message.SetInteger("nat_type", type);
    session().SendTransportControl(std::move(message));
  }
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
