#include "peerhost/commands/network/network_diagnosis.h"

#include <memory>
#include <optional>
#include <utility>

#include "platform/base/callback.h"

namespace transfer {

using zenmo_network::NetDetectCheckState;
using zenmo_network::NetDetectCheckType;

void NetworkDiagnosis::StartNetworkDetect(const Request& request) {
  std::optional<zenmo_network::NetDetectConfig> config =
      zenmo_network::ReadNetDetectConfig(request.json);
  if (!config) return;
  const int flags = request.Integer("flags");

  // The old run posts its end notice here, before the new one starts.
  run_ = std::make_unique<zenmo_network::detail::NetDetectImpl>(core().network);
  run_->Start(session().ToListener(base::Bind(&NetworkDiagnosis::OnNetworkDetectLog, this)),
              session().ToListener(
                  base::Bind(&NetworkDiagnosis::OnNetworkDetectStateCallback, this, ++run_number_)),
              flags == 0 ? zenmo_network::kDetectAll : flags, std::move(*config));
}

void NetworkDiagnosis::StopNetworkDetect(const Request&) {
  if (run_) run_->Stop();
}

void NetworkDiagnosis::OnNetworkDetectLog(bool is_detail, const std::string& text) {
  base::DictionaryValue message = NewMessage(CC::kDetectLog);
  message.SetBoolean("isDetail", is_detail);
  message.SetString("log", text);
  session().SendCommunicationControl(std::move(message));
}

void NetworkDiagnosis::OnNetworkDetectStateCallback(uint64_t run, NetDetectCheckType check,
                                                    NetDetectCheckState state,
                                                    const std::string& result) {
  base::DictionaryValue message = NewMessage(CC::kDetectState);
  message.SetInteger("DetectType", static_cast<int>(check));
  message.SetInteger("state", static_cast<int>(state));
  message.SetString("resultInfo", result);
  session().SendCommunicationControl(std::move(message));
  if (check == NetDetectCheckType::kStopped || check == NetDetectCheckType::kFinished) {
    ReleaseNetworkDetect(run);
  }
}

void NetworkDiagnosis::ReleaseNetworkDetect(uint64_t run) {
  if (run == run_number_) run_.reset();
}

}  // namespace transfer
