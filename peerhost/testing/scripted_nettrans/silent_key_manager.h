// A key manager that has no key and tells nothing. Tests fill in what they need.
#pragma once

#include "common/unknown.h"
#include "nettrans/include/key_manager.h"

namespace zenmo_p2p {

class SilentKeyManager : public zenmo::Implements<IKeyManager> {
 public:
  void SetKeyRequestSender(KeyRequestSender) override {}
  void RegisterReplyReceiver(
      std::function<void(int32_t, zenmo_network::ReplyObserverFn, void*)>) override {}
  void SetKeyReceivedCallback(KeyReceivedFn) override {}
  void SetUserId(uint32_t) override {}
  void SetClientVersion(int32_t) override {}
  void SetSuspended(int32_t) override {}
  KeyRecord GetKeys() override { return {}; }
  std::vector<uint8_t> GetKey(int32_t) override { return {}; }
  void DeliverKeyData(int32_t, int32_t, const std::vector<uint8_t>&, int32_t) override {}
  bool GetKeyApplicant(IKeyApplicant**) override { return false; }
};

}  // namespace zenmo_p2p
