#include "nettrans/neighbourhood/own_identity.h"

#include "platform/base/strings.h"

namespace zenmo_network::detail {

void OwnIdentity::LearnAddresses(const AdapterList& adapters) {
  std::lock_guard hold(mutex_);
  LocalAddresses addresses{local_.ip, peer_.ip, nat_type_};
  adapters.GetLocalAddresses(&addresses);
  local_.ip = addresses.local_ip;
  peer_.ip = addresses.peer_ip;
  nat_type_ = addresses.nat_type;
  // Behind a NAT the servers know better.
  if (nat_type_ != NT_PUBLIC && user_info_ && user_info_->peerIP != 0) {
    peer_.ip = user_info_->peerIP;
  }
  mac_ = adapters.ReadMacAddress().value_or(mac_);
}

void OwnIdentity::SetLocalPort(uint16_t port) {
  std::lock_guard hold(mutex_);
  local_.port = port;
}

void OwnIdentity::SetPublicPort(uint16_t port) {
  std::lock_guard hold(mutex_);
  peer_.port = port;
}

void OwnIdentity::SetUserInfo(const UserInfo& info) {
  serials_->set_user_id(info.userID);
  std::lock_guard hold(mutex_);
  user_info_ = info;
  peer_ = {info.peerIP, info.peerPort};
}

UserInfo OwnIdentity::user_info() const {
  std::lock_guard hold(mutex_);
  return user_info_.value_or(UserInfo());
}

bool OwnIdentity::has_user_info() const {
  std::lock_guard hold(mutex_);
  return user_info_.has_value();
}

zenmo::SocketAddress OwnIdentity::local_address() const {
  std::lock_guard hold(mutex_);
  return local_;
}

zenmo::SocketAddress OwnIdentity::peer_address() const {
  std::lock_guard hold(mutex_);
  return peer_;
}

MacAddress OwnIdentity::mac_address() const {
  std::lock_guard hold(mutex_);
  return mac_;
}

std::string OwnIdentity::Describe() const {
  std::lock_guard hold(mutex_);
  return base::StringPrintf("natType=%d,localIP=%s,localPort=%d,peer_ip=%s,peer_port=%d",
                            nat_type(), zenmo::SockAddrToString(local_.ip).c_str(), local_.port,
                            zenmo::SockAddrToString(peer_.ip).c_str(), peer_.port);
}

}  // namespace zenmo_network::detail
