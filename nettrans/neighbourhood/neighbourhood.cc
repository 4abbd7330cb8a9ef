#include "nettrans/neighbourhood/neighbourhood.h"

#include "platform/base/strings.h"

namespace zenmo_network::detail {

Neighbourhood::Neighbourhood(std::string machine_id, CoreParts core)
    : core_(std::move(core)), own_(std::move(machine_id), core_.client_version, core_.serials) {}

void Neighbourhood::LearnAddresses() {
  own_.LearnAddresses(AdapterList::Load());
  nat_checker_.SetPeerIPPort(own_.peer_address());
  NatChecker::Log("<DoStart>" + own_.Describe());
}

void Neighbourhood::Start(uint16_t local_port) {
  own_.SetLocalPort(local_port);
  auto finder = std::make_unique<LanPeerFinder>(own_);
  // Without a port there is no finder, and all else works.
  finder->Start(LanPeerFinder::ConfiguredPorts(), AdapterList::Load().BroadcastAddresses());

  std::lock_guard hold(mutex_);
  finder_ = std::move(finder);
  relay_client_ = std::make_shared<ClientProxy>(core_, own_, times_, &nat_checker_);
}

void Neighbourhood::StopRelayClient() {
  if (const auto relay = relay_client()) relay->Stop();
}

void Neighbourhood::Stop() {
  std::lock_guard hold(mutex_);
  relay_client_ = nullptr;
  finder_ = nullptr;
}

void Neighbourhood::Poll(const std::vector<RecvPackage>& unmatched) {
  for (const RecvPackage& message : unmatched) {
    if (message.validPackage) nat_detector_.OnNatReply(message);
  }
  nat_checker_.Poll();
  nat_detector_.Poll();
}

void Neighbourhood::SetUserInfo(const UserInfo& info) {
  own_.SetUserInfo(info);
  nat_checker_.SetPeerIPPort(own_.peer_address());
  NatChecker::Log(base::StringPrintf("<SetUserInfo>userID=%d,", static_cast<int32_t>(info.userID)) +
                  own_.Describe());
  if (!core_.is_running()) return;

  nat_detector_.OnUserInfo(info);
  const auto relay = relay_client();
  if (!relay || !core_.planner->udp_usable()) return;
  const int32_t nat_type = own_.nat_type();
  relay->Start(nat_type == 3 || nat_type == 4);
}

std::shared_ptr<ClientProxy> Neighbourhood::relay_client() const {
  std::lock_guard hold(mutex_);
  return relay_client_;
}

std::vector<LanPeer> Neighbourhood::GetPeers() const {
  std::lock_guard hold(mutex_);
  return finder_ ? finder_->GetPeers() : std::vector<LanPeer>();
}

bool Neighbourhood::IsLanPeer(uint32_t ip) const {
  std::lock_guard hold(mutex_);
  return finder_ && finder_->IsLanPeer(ip);
}

}  // namespace zenmo_network::detail
