#include "peerhost/commands/downloads/transfer_config_command.h"

#include "peerhost/p2p_test/p2p_download_hub.h"
#include "peerhost/records/transfers/transfer_config_json.h"

namespace transfer {

void TransferConfigCommand::ApplyTransferConfig(const Request& request) {
  const zenmo_p2p::TransferConfig config = ReadTransferConfig(request.json);
  if (core().p2p) {
    p2p().SetConfig(&config);
    p2p().SetSessionActive(true);
  }
  if (const auto hub = session().service().p2p_test_hub.lock()) {
    hub->set_channel_id(static_cast<uint16_t>(config.channelID));
    hub->set_is_netbar(config.isNetbar);
  }
}

}  // namespace transfer
