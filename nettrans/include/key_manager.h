// The keys of encrypted files.
//
// THIS LIBRARY'S OBJECT CAN'T FETCH KEYS, and never holds one. Each request fails at
// once: the key-received callback hears so, on the caller's thread and without the
// manager's lock. The sender is never called, and replies are ignored.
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

struct IKeyObserver : IUnknown {
  // Under the applicant's lock, which the same thread may take again.
  virtual void OnKeyData(int32_t key_id, int32_t succeeded, const uint8_t* key, int32_t length,
                         int32_t allocated) = 0;

 protected:
  ~IKeyObserver() = default;
};

// Passes keys on to whoever waits for them, and keeps the manager alive. From any thread.
struct IKeyApplicant : IUnknown {
  // Holds a reference; null removes the observer. Once it has returned, no other thread is
  // calling the one before.
  virtual void SetObserver(IKeyObserver* observer) = 0;
  // Calls the observer, if there is one.
  virtual void DeliverKeyData(int32_t key_id, int32_t succeeded, const std::vector<uint8_t>& key,
                              int32_t allocated) = 0;

 protected:
  ~IKeyApplicant() = default;
};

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

  // What is at hand, perhaps nothing; what is missing is asked for, at most every 3 s.
  //
  // The key for new files; a failure is told with id -1. Ten seconds after its first
  // request it asks no more, and tells nothing.
  virtual KeyRecord GetKeys() = 0;
  // Each id has its own 3 s.
  virtual std::vector<uint8_t> GetKey(int32_t key_id) = 0;

  // Hands a key to whoever applied for it.
  virtual void DeliverKeyData(int32_t key_id, int32_t succeeded, const std::vector<uint8_t>& key,
                              int32_t allocated) = 0;
  // With a reference for the caller; false for a null pointer.
  virtual bool GetKeyApplicant(IKeyApplicant** out) = 0;

 protected:
  ~IKeyManager() = default;
};
