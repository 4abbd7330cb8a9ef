#include "nettrans/neighbourhood/neighbourhood.h"

#include <algorithm>

#include "platform/base/strings.h"

namespace zenmo_network::detail {

Neighbourhood::Neighbourhood(std::string machine_id, CoreParts core)
    : core_(std::move(core)), own_(std::move(machine_id), core_.client_version, core_.serials) {}

void Neighbourhood::LearnAddresses() {
  const AdapterList adapters = AdapterList::Load();
  own_.LearnAddresses(adapters);
  known_addresses_ = adapters.ConnectedAddresses();
  nat_checker_.SetPeerIPPort(own_.peer_address());
  NatChecker::Log("<DoStart>" + own_.Describe());
}

void Neighbourhood::Start(uint16_t local_port) {
  own_.SetLocalPort(local_port);
  FindPeers();
  std::lock_guard hold(mutex_);
  relay_client_ = std::make_shared<ClientProxy>(core_, own_, times_, &nat_checker_);
}

void Neighbourhood::FindPeers() {
  std::unique_lock hold(mutex_);
  auto finder = std::exchange(finder_, nullptr);
  hold.unlock();
  finder.reset();  // first, since the next one needs its port
  finder = std::make_unique<LanPeerFinder>(own_);
  // Without a port there is no finder, and all else works.
  finder->Start(LanPeerFinder::ConfiguredPorts(), AdapterList::Load().BroadcastAddresses());
  hold.lock();
  finder_ = std::move(finder);
}

bool Neighbourhood::HasMoved() const {
  const uint32_t learnt = own_.local_address().ip;
  LocalAddresses now{learnt};
  const AdapterList adapters = AdapterList::Load();
  adapters.GetLocalAddresses(&now);
  return now.local_ip != learnt ||
         std::ranges::any_of(adapters.ConnectedAddresses(), [this](uint32_t ip) {
           return std::ranges::find(known_addresses_, ip) == known_addresses_.end();
         });
}

void Neighbourhood::OnMoved() {
  const uint32_t ip = own_.local_address().ip;
  const ZNatType nat_type = own_.nat_type();
  LearnAddresses();
  // One more adapter changes nothing about the NAT before this one.
  if (own_.local_address().ip == ip && nat_type != NT_PUBLIC && own_.nat_type() == NT_UNKNOWN) {
    own_.set_nat_type(nat_type);
  }
  FindPeers();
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
  if (core_.is_running()) nat_detector_.OnUserInfo(info);
  StartRelayClient();
}

void Neighbourhood::StartRelayClient() {
  const auto relay = relay_client();
  if (!relay || !own_.has_user_info() || !core_.is_running() || !core_.planner->udp_usable()) {
    return;
  }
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
