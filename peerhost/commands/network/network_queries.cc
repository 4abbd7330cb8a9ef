#include "peerhost/commands/network/network_queries.h"

#include "peerhost/records/json_fields.h"

namespace transfer {
namespace {

base::DictionaryValue ToJson(const zenmo_network::ServerEntry& server) {
  base::DictionaryValue entry;
  entry.SetString("host", server.host);
  entry.SetString("header_host", server.headerHost);
  entry.SetInteger("http_port", server.httpPort);
  entry.SetInteger("https_port", server.httpsPort);
  return entry;
}

}  // namespace

void NetworkQueries::ReportNatType(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  reply->SetInteger("natType", network().GetNatType());
  session().SendCommunicationControl(std::move(reply));
}

void NetworkQueries::ReportPublicAddress(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  reply->SetInteger("ip", static_cast<int32_t>(network().GetPeerIP()));
  reply->SetInteger("port", static_cast<uint16_t>(network().GetPeerPort()));
  session().SendCommunicationControl(std::move(reply));
}

void NetworkQueries::ReportConnectType(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  reply->SetInteger("connectType", network().GetConnectType());
  session().SendCommunicationControl(std::move(reply));
}

void NetworkQueries::ReportUPnPPorts(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  reply->SetInteger("udpUPnPPort", static_cast<uint16_t>(network().GetUdpUPnPPort()));
  reply->SetInteger("tcpUPnPPort", static_cast<uint16_t>(network().GetTcpUPnPPort()));
  session().SendCommunicationControl(std::move(reply));
}

void NetworkQueries::ReportBandwidth(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  const ServiceObjects& tests = session().service();
  if (tests.upload_bandwidth) reply->SetInteger("uploadBandwidth", tests.upload_bandwidth());
  if (tests.download_bandwidth) reply->SetInteger("downloadBandwidth", tests.download_bandwidth());
  session().SendCommunicationControl(std::move(reply));
}

void NetworkQueries::ReportStartInterval(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  // In this order a message that arrives meanwhile can't make the span negative.
  const base::TimeTicks start = network().GetStartTime();
  SetInt64Field(&*reply, "lastTimeInterval", (base::TimeTicks::Now() - start).InMicroseconds());
  session().SendTransportControl(std::move(reply));
}

void NetworkQueries::ReportAnsweredServers(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (reply) SendInfos(std::move(*reply), network().GetUnansweredServers());
}

void NetworkQueries::ReportServerInfos(const Request& request) {
  OptionalMessage reply = MakeReply(request);
  if (!reply) return;
  SendInfos(std::move(*reply),
            network().GetServerInfos(request.Integer("filterID"), request.Integer("commandID")));
}

void NetworkQueries::QueryHostMap(const Request& request) {
  const auto serial = request.Serial();
  if (!serial) return;
  std::vector<zenmo_network::ServerEntry> servers;
  int32_t update_duration = 0;
  const bool found = network().ResolveUrlHost(
      request.String("url_host"), static_cast<uint16_t>(request.Integer("http_port")),
      static_cast<uint16_t>(request.Integer("https_port")), &servers, &update_duration);
  base::ListValue entries;
  for (const auto& server : servers) entries.Append(ToJson(server));

  base::DictionaryValue reply = NewMessage(CC::kHostMap);
  SetInt64Field(&reply, "serialID", *serial);
  reply.SetBoolean("result", found);
  reply.SetInteger("update_duration", update_duration);
  reply.Set("url_host_map", std::move(entries));
  session().SendCommunicationControl(std::move(reply));
}

void NetworkQueries::SetCheckConnectivity(const Request& request) {
  network().SetCheckConnectivity(request.Boolean("checkConnectivity"));
}

void NetworkQueries::WriteConnectivityFile(const Request&) { network().WriteConnectivityFile(); }

void NetworkQueries::SendInfos(base::DictionaryValue reply, const std::string& json) {
  const std::unique_ptr<base::Value> infos = base::JSONReader::Read(json);
  if (!infos) return;
  reply.Set("infos", std::move(*infos));
  session().SendCommunicationControl(std::move(reply));
}

}  // namespace transfer
