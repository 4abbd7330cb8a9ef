#include "peerhost/records/network_config_json.h"

#include "common/data_folder.h"

namespace transfer {

void ReadNetworkConfig(const base::DictionaryValue& message, zenmo_network::NetworkConfig* config) {
  message.GetString("workDir", &config->workDir);
  if (config->workDir.empty()) config->workDir = GetDataFolder().value();
  message.GetInteger("port", &config->port);
  message.GetInteger("userID", &config->userID);
  message.GetInteger("clientVersion", &config->clientVersion);
  message.GetBoolean("enableUpnp", &config->enableUpnp);
  message.GetBoolean("enableBaselibHttpLibrary", &config->enableBaselibHttpLibrary);
  message.GetInteger("FirstSeafileTimeoutMs", &config->FirstSeafileTimeoutMs);
  message.GetString("flashRequest", &config->flashRequest);
  message.GetString("flashResponse", &config->flashResponse);
  message.GetString("accessControlAllowOrigin", &config->accessControlAllowOrigin);
}

}  // namespace transfer
