// The keys of encrypted files: fetched from the servers and kept.
//
// The manager doesn't know the network object. Whoever holds both wires them:
//
//   keys->SetKeyRequestSender([network](int32_t command, const void* data, int32_t length) {
//     return network->SendCommandWithSerial(...); });
//   keys->RegisterReplyReceiver([network](int32_t command, ReplyObserverFn fn, void* context) {
//     network->AddReplyObserver(command, fn, context); });
#pragma once

#include <functional>
#include <vector>

#include "nettrans/include/network_callbacks.h"
#include "platform/win32/unknown.h"

struct IKeyApplicant;

struct KeyRecord {
  int32_t id = -1;  // below 0 for none
  std::vector<uint8_t> key;
};

using KeyRequestSender =
    std::function<zenmo::NetworkError(int32_t command_id, const void* data, int32_t length)>;
using KeyReceivedFn = std::function<void(int32_t key_id, bool succeeded,
                                         const std::vector<uint8_t>& key, bool allocated)>;

// From any thread.
struct IKeyManager : IUnknown {
  virtual void SetKeyRequestSender(KeyRequestSender sender) = 0;
  // Calls `add_observer` at once, with the command that keys arrive under, and
  // forgets it.
  virtual void RegisterReplyReceiver(
      std::function<void(int32_t command_id, zenmo_network::ReplyObserverFn fn, void* context)>
          add_observer) = 0;
  virtual void SetKeyReceivedCallback(KeyReceivedFn received) = 0;

  // With both set, and not suspended, the manager asks for its keys once.
  virtual void SetUserId(uint32_t user_id) = 0;
  virtual void SetClientVersion(int32_t version) = 0;
  virtual void SetSuspended(int32_t suspended) = 0;

  // What is at hand, perhaps nothing; what is missing is asked for.
  virtual KeyRecord GetKeys() = 0;
  virtual std::vector<uint8_t> GetKey(int32_t key_id) = 0;

  // Hands a key to whoever applied for it.
  virtual void DeliverKeyData(int32_t key_id, int32_t succeeded, const std::vector<uint8_t>& key,
                              int32_t allocated) = 0;
  // With a reference for the caller; false for a null pointer.
  virtual bool GetKeyApplicant(IKeyApplicant** out) = 0;

 protected:
  ~IKeyManager() = default;
};
