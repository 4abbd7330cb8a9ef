#include "peerhost/commands/downloads/p2p_test_control.h"

namespace transfer {

void P2PTestControl::HandleP2PDownloadTestControl(const Request& request) {
  if (request.Integer("commandID") != 0 || !session().service().p2p_test_hub.expired()) return;
  base::DictionaryValue answer;
  answer.Set("isp_speed", base::ListValue());
  session().SendP2PDownloadTestControl(std::move(answer));
}

}  // namespace transfer
