#include "peerhost/commands/service/start_commands.h"

#include "peerhost/records/network_config_json.h"

namespace transfer {

void StartCommands::OnGreeting(const Request&) {
  if (core().network && network().IsStarted()) {
    const bool is_lost = network().GetNetworkAliveState() == 1;
    SendNetworkStatus(is_lost ? zenmo_network::kNetworkLost : zenmo_network::kNetworkReady);
  }
  if (core().p2p && p2p().IsReady()) SendP2PReady();
}

void StartCommands::StartNetworkCore(const Request& request) {
  const auto& on_login = session().service().on_login;
  if (int user_id; on_login && request.json.GetInteger("userID", &user_id)) {
    on_login({.user_id = static_cast<uint32_t>(user_id)});
  }

  const bool was_running = network().IsStarted();
  zenmo_network::NetworkConfig config;
  network().GetConfig(&config);
  ReadNetworkConfig(request.json, &config);
  network().SetConfig(config);  // keeps its port when it refuses this one
  // Reaches only the HTTP stack that the configuration has just selected.
  network().SetHttpObserver(session().service().http_observer.get());
  if (!network().IsStartTimeMarked()) network().MarkStartTime();
  if (!network().Start()) SendNetworkStatus(zenmo_network::kStartFailed);
  if (was_running && !knows_status_) OnGreeting(request);
}

void StartCommands::SendNetworkStatus(int32_t status) {
  knows_status_ = true;
  base::DictionaryValue state = NewMessage(CC::kNetworkStatus);
  state.SetInteger("status", status);
  session().SendCommunicationControl(std::move(state));

  base::DictionaryValue local = NewMessage(CC::kLocalNetwork);
  local.SetInteger("ip", static_cast<int32_t>(network().GetLocalIP()));
  local.SetInteger("port", network().GetLocalPort());
  session().SendCommunicationControl(std::move(local));

  if (core().keys) core().keys->SetSuspended(status);
}

void StartCommands::SendP2PReady() { session().SendTransportControl(NewMessage(TC::kP2PReady)); }

}  // namespace transfer
