// The key-manager object: the face of a KeyManager and its applicant. Any thread may call.
#pragma once

#include "nettrans/file_transport/keys/key_applicant.h"

namespace zenmo_p2p {

class KeyManagerInstance : public zenmo::Implements<IKeyManager> {
 public:
  void SetKeyRequestSender(KeyRequestSender sender) override {
    manager_->SetKeyRequestSender(std::move(sender));
  }
  void RegisterReplyReceiver(
      std::function<void(int32_t, zenmo_network::ReplyObserverFn, void*)> add_observer) override {
    if (!add_observer) return;
    add_observer(KeyManager::kKeyCommand, &KeyManager::ParseKeyReply, manager_.get());
  }
  void SetKeyReceivedCallback(KeyReceivedFn received) override {
    manager_->SetKeyReceivedCallback(std::move(received));
  }

  void SetUserId(uint32_t user_id) override { manager_->SetUserId(user_id); }
  void SetClientVersion(int32_t version) override { manager_->SetClientVersion(version); }
  void SetSuspended(int32_t suspended) override { manager_->SetSuspended(suspended != 0); }

  KeyRecord GetKeys() override { return manager_->GetKeys(); }
  std::vector<uint8_t> GetKey(int32_t key_id) override { return manager_->GetKey(key_id); }

  void DeliverKeyData(int32_t key_id, int32_t succeeded, const std::vector<uint8_t>& key,
                      int32_t allocated) override {
    applicant_->DeliverKeyData(key_id, succeeded, key, allocated);
  }
  bool GetKeyApplicant(IKeyApplicant** out) override {
    if (!out) return false;
    *out = scoped_refptr(applicant_).Detach();
    return true;
  }

 private:
  const std::shared_ptr<KeyManager> manager_ = std::make_shared<KeyManager>();
  const scoped_refptr<IKeyApplicant> applicant_ = zenmo::Make<KeyApplicant>(manager_);
};

}  // namespace zenmo_p2p
