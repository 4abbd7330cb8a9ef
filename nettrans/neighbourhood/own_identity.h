// What this client knows of itself and tells servers, relays and peers.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <string>

#include "common/socket_address.h"
#include "nettrans/commands/serial_source.h"
#include "nettrans/neighbourhood/probes/adapter_list.h"

namespace zenmo_network::detail {

// From any thread.
class OwnIdentity {
 public:
  // The version and the user id are the core's, and may change at any time.
  OwnIdentity(std::string machine_id, const std::atomic<int32_t>* client_version,
              SerialSource* serials)
      : machine_id_(std::move(machine_id)), client_version_(client_version), serials_(serials) {}

  // Takes the addresses and the NAT type that the adapters tell.
  void LearnAddresses(const AdapterList& adapters);
  void SetLocalPort(uint16_t port);
  void SetPublicPort(uint16_t port);
  // Takes the user id, and the address and port at which the servers see this client.
  void SetUserInfo(const UserInfo& info);

  const std::string& machine_id() const { return machine_id_; }
  int32_t client_version() const { return *client_version_; }
  uint32_t user_id() const { return serials_->user_id(); }
  // As last given; zeros until then.
  UserInfo user_info() const;
  bool has_user_info() const;

  zenmo::SocketAddress local_address() const;
  zenmo::SocketAddress peer_address() const;
  MacAddress mac_address() const;

  ZNatType nat_type() const { return nat_type_; }
  void set_nat_type(ZNatType type) { nat_type_ = type; }
  // Whether others can reach this client unasked, so that it can be their relay.
  bool is_reachable() const { return nat_type_ < 2; }

  // The NAT type, addresses and ports, for the NAT-check log.
  std::string Describe() const;

 private:
  const std::string machine_id_;
  const std::atomic<int32_t>* const client_version_;
  SerialSource* const serials_;
  std::atomic<ZNatType> nat_type_{NT_UNKNOWN};

  mutable std::mutex mutex_;
  std::optional<UserInfo> user_info_;
  zenmo::SocketAddress local_;
  zenmo::SocketAddress peer_;
  MacAddress mac_{};
};

}  // namespace zenmo_network::detail
