#include "peerhost/commands/routes/route_commands.h"

namespace transfer {
namespace {

constexpr int kStartCommand = 1;

// Each as the decimal text of the number whose lowest byte is the first octet.
base::ListValue AddressList(const std::vector<uint32_t>& addresses) {
  base::ListValue list;
  for (const uint32_t address : addresses) list.Append(std::to_string(address));
  return list;
}

}  // namespace

void RouteCommands::Stop() {
  traces_.clear();
  order_jobs_.clear();
}

void RouteCommands::StartTracert(const Request& request) {
  const int serial = request.Integer("serialNumber");
  const std::string host = request.String("host");
  const auto trace =
      traces_.emplace(traces_.end(), host, static_cast<uint32_t>(request.Integer("length")));
  trace->set_callback(
      session().ToListener([this, trace, serial, host](const zenmo_network::Route& hops) {
        traces_.erase(trace);
        TracertResult(serial, host, hops);
      }));
  trace->Start();
}

void RouteCommands::ISPOrderControl(const Request& request) {
  const int serial = request.Integer("serialNumber");
  const auto known = order_jobs_.find(serial);
  if (request.Integer("command") != kStartCommand) {
    if (known != order_jobs_.end() && known->second) known->second->Cancel();
    return;
  }
  if (known != order_jobs_.end()) return;
  auto& job = order_jobs_[serial];
  job.emplace();
  job->SetCallback(session().ToListener(base::Bind(&RouteCommands::ISPOrderResult, this, serial)));
  job->set_network(core().network);
  job->Begin(session().ToListener([&job] { job.reset(); }));
}

void RouteCommands::TracertResult(int serial, const std::string& host,
                                  const zenmo_network::Route& hops) {
  base::DictionaryValue message = NewMessage(TC::kTracert);
  message.SetInteger("serialNumber", serial);
  message.SetString("host", host);
  message.Set("result", AddressList(hops));
  session().SendTransportControl(std::move(message));
}

void RouteCommands::ISPOrderResult(int serial, bool ok, const std::vector<uint8_t>& order,
                                   const std::vector<uint32_t>& routers) {
  base::ListValue codes;
  for (const int code : order) codes.Append(code);
  base::DictionaryValue message = NewMessage(TC::kISPOrder);
  message.SetBoolean("result", ok);
  message.SetInteger("serialNumber", serial);
  message.Set("ISPOrder", std::move(codes));
  message.Set("ip", AddressList(routers));
  session().SendTransportControl(std::move(message));
}

}  // namespace transfer
