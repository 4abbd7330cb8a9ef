#include "peerhost/commands/network/server_requests.h"

#include <algorithm>

#include "peerhost/records/ipc_statistics.h"
#include "peerhost/records/json_fields.h"

namespace transfer {
namespace {

using zenmo::NetworkError;
using zenmo_network::CommandCompletion;

// Of "filterID", "commandID" and "retryTimes", -1 says that there is none.
std::optional<int> Required(const Request& request, std::string_view key) {
  const int value = request.Integer(key, -1);
  return value == -1 ? std::nullopt : std::optional(value);
}

base::DictionaryValue NewAnswer(MessageId id, int64_t serial, NetworkError result) {
  base::DictionaryValue message = NewMessage(id);
  SetInt64Field(&message, "serialID", serial);
  message.SetInteger("result", static_cast<int>(result));
  return message;
}

}  // namespace

void ServerRequests::AsyncDNSQuery(const Request& request) {
  const auto serial = request.Serial();
  const std::string domain = request.String("domain");
  if (!serial || domain.empty()) return;
  const auto reply = session().ToListener(
      base::Bind(&ServerRequests::OnAsyncDNSQueryReply, this, NewPair(*serial)));
  network().ResolveHost(domain, [reply](uint32_t ip) { reply(ip, base::TimeTicks::Now()); });
}

void ServerRequests::HttpRequestByCommand(const Request& request) {
  const auto serial = request.Serial();
  const auto timeout = request.Limit("msTimeout");
  if (!serial || !timeout) return;
  StartAndAnswer(*serial, [&](uint64_t core_serial, CommandCompletion completion) {
    return network().NonblockingHttpByCommand(
        request.Integer("filterID"), request.Integer("commandID"),
        request.Boolean("getMethod", true), core_serial, request.body.data(), request.body_size(),
        *timeout, std::move(completion));
  });
}

void ServerRequests::HttpRequestWithHostPort(const Request& request) {
  const auto serial = request.Serial();
  const auto timeout = request.Limit("msTimeout");
  const std::string host = request.String("host");
  if (!serial || !timeout || host.empty()) return;
  StartAndAnswer(*serial, [&](uint64_t core_serial, CommandCompletion completion) {
    return network().NonblockingHttpWithHostPort(
        request.Integer("port"), request.Boolean("getMethod"), request.Boolean("keepAlive"),
        core_serial, request.body.data(), request.body_size(), *timeout, host,
        std::move(completion));
  });
}

void ServerRequests::SendServerCommand(const Request& request) {
  const auto serial = request.Serial();
  const auto timeout = request.Limit("msTimeout");
  const auto filter = Required(request, "filterID");
  const auto command = Required(request, "commandID");
  if (!serial || (!timeout && !request.Limit("tryCount")) || !filter || !command) return;
  StartAndAnswer(*serial, [&](uint64_t core_serial, CommandCompletion completion) {
    // The core can't limit a command by its number of tries.
    if (!timeout) return NetworkError::kNoServer;
    return network().SendCommand(*filter, *command, core_serial, request.body.data(),
                                 request.body_size(), *timeout, std::move(completion));
  });
}

void ServerRequests::ReportIpcStatistics(const Request& request) {
  const auto serial = request.Serial();
  if (!serial) return;
  IpcStatistics report{.user_id = request.Integer("userID"),
                       .client_version = request.Integer("clientVersion"),
                       .host_sent = request.Int64("sendCount").value_or(0),
                       .host_received = request.Int64("recvCount").value_or(0),
                       .service_sent = session().send_count(),
                       .service_received = session().receive_count()};
  network().GetCallStatistics(&report.calls);
  const std::vector<uint8_t> body = ToCommandBody(report);
  if (body.empty()) return;
  StartAndAnswer(*serial, [&](uint64_t core_serial, CommandCompletion completion) {
    return network().SendCommand(report.user_id, IpcStatistics::kCommand, core_serial, body.data(),
                                 static_cast<int32_t>(body.size()), request.Integer("msTimeout"),
                                 std::move(completion));
  });
}

void ServerRequests::PostToCommandServer(const Request& request) {
  const auto filter = Required(request, "filterID");
  const auto command = Required(request, "commandID");
  if (!filter || !command) return;
  uint32_t ip = 0;
  int32_t port = 0;
  network().PostToFirstServer(*filter, *command, request.body.data(), request.body_size(), &ip,
                              &port);
  OptionalMessage reply = MakeReply(request);
  if (!reply || !request.Boolean("returnHost")) return;
  reply->SetInteger("ip", static_cast<int32_t>(ip));
  reply->SetInteger("port", port);
  session().SendCommunicationControl(std::move(reply));
}

void ServerRequests::SendServerCommandWithSerial(const Request& request) {
  const auto timeout = request.Limit("msTimeout");
  const auto filter = Required(request, "filterID");
  const auto command = Required(request, "commandID");
  const auto attempt = Required(request, "retryTimes");
  if (!request.Serial() || !timeout || !filter || !command || !attempt) return;
  network().SendCommandWithSerial(*filter, *command, request.body.data(), request.body_size(),
                                  network().NewSerialID(), *timeout, *attempt);
}

void ServerRequests::SendCommandToHost(const Request& request) {
  const auto timeout = request.Limit("msTimeout");
  const auto command = Required(request, "commandID");
  if (!request.Serial() || !timeout || !command) return;
  network().SendCommandToAddress(static_cast<uint32_t>(request.Integer("host")),
                                 static_cast<uint16_t>(request.Integer("port")), *command,
                                 request.body.data(), request.body_size(), network().NewSerialID(),
                                 *timeout, request.Integer("retryTimes"));
}

bool ServerRequests::IsForHost(int32_t command_id) {
  constexpr int32_t kBetweenPeers[] = {6, 42, 50, 51, 52, 253};
  return std::ranges::count(kBetweenPeers, command_id) == 0;
}

void ServerRequests::AsyncReply(int32_t command_id, uint64_t serial, const CoreAnswer& answer) {
  const auto host_serial = session().request_pairs().Take(serial);
  base::DictionaryValue message =
      host_serial ? NewAnswer(C::kSyncReply, *host_serial, answer.result)
                  : NewAnswer(C::kAsyncReply, static_cast<int64_t>(serial), answer.result);
  message.SetInteger("commandID", command_id);
  session().SendCommunicate(std::move(message), answer.body, answer.received);
}

uint64_t ServerRequests::NewPair(int64_t host_serial) {
  const uint64_t core_serial = network().NewSerialID();
  session().request_pairs().Add(host_serial, core_serial);
  return core_serial;
}

void ServerRequests::StartAndAnswer(int64_t host_serial, const StartFn& start) {
  const uint64_t core_serial = NewPair(host_serial);
  const auto reply = session().ToListener(base::Bind(&ServerRequests::SyncReply, this));
  const NetworkError refusal = start(core_serial, [reply](uint64_t serial, NetworkError result,
                                                          const uint8_t* data, int32_t length) {
    reply(serial, CoreAnswer::Copy(result, data, length));
  });
  if (refusal != NetworkError::kOk) SyncReply(core_serial, {refusal});
}

void ServerRequests::SyncReply(uint64_t core_serial, const CoreAnswer& answer) {
  const auto host_serial = session().request_pairs().Take(core_serial);
  if (!host_serial) return;
  session().SendCommunicate(NewAnswer(C::kSyncReply, *host_serial, answer.result), answer.body,
                            answer.received);
}

void ServerRequests::OnAsyncDNSQueryReply(uint64_t core_serial, uint32_t ip,
                                          base::TimeTicks received) {
  const auto host_serial = session().request_pairs().Take(core_serial);
  if (!host_serial) return;
  base::DictionaryValue message = NewAnswer(C::kDNSReply, *host_serial, NetworkError::kOk);
  message.SetInteger("ip", static_cast<int32_t>(ip));
  session().SendCommunicate(std::move(message), {}, received);
}

}  // namespace transfer
