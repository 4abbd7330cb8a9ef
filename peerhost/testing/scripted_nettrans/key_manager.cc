// The scripted key manager. For a key that it lacks it sends the request "key <id>" as
// command 161.
//
// Script:   "keys": {"7": "AB01"}
// Notices:  "key": {"id": 8, "bytes": "CD02"}
#include "nettrans/include/nettrans.h"
#include "peerhost/testing/scripted_nettrans/notice_thread.h"
#include "peerhost/testing/scripted_nettrans/script.h"
#include "peerhost/testing/scripted_nettrans/silent_key_manager.h"
#include "platform/base/native_library.h"
#include "platform/base/numbers.h"

namespace scripted {
namespace {

std::vector<uint8_t> FromHex(const std::string& digits) {
  std::vector<uint8_t> bytes;
  base::HexStringToBytes(digits, &bytes);
  return bytes;
}

// GetKey finds keys only in the script: a "key" notice calls the callback but adds nothing there.
// The callbacks go to the notice thread, which the network object starts, so that object has to be
// made first.
class KeyManager : public zenmo_p2p::SilentKeyManager {
 public:
  void SetKeyRequestSender(KeyRequestSender sender) override { sender_ = std::move(sender); }
  void RegisterReplyReceiver(
      std::function<void(int32_t, zenmo_network::ReplyObserverFn, void*)> add_observer) override {
    // Without captures the lambda converts to a plain function pointer and needs no context. A
    // reply leaves a line in the log and no key.
    add_observer(
        162,
        [](void*, int32_t, uint64_t, zenmo::NetworkError, const uint8_t*, int32_t) {
          Log("key reply");
        },
        nullptr);
  }
  void SetKeyReceivedCallback(KeyReceivedFn received) override {
    // The example above calls received with 8, true, the bytes CD 02 and false, on the notice
    // thread.
    DefineNotice("key", [received](const base::DictionaryValue& key) {
      received(Number("id", key), true, FromHex(Text("bytes", key)), false);
    });
  }
  void SetSuspended(int32_t suspended) override { Log("suspended " + std::to_string(suspended)); }
  std::vector<uint8_t> GetKey(int32_t id) override {
    const std::vector<uint8_t> key = FromHex(Text("keys." + std::to_string(id)));
    const std::string request = "key " + std::to_string(id);
    // The request goes out again at each call for a missing key. Key 8 gives the five bytes "key
    // 8" without a terminator. The sender has to be set by then, as an empty std::function throws.
    if (key.empty()) sender_(161, request.data(), static_cast<int32_t>(request.size()));
    return key;
  }

 private:
  KeyRequestSender sender_;
};

}  // namespace
}  // namespace scripted

ZENMO_EXPORT HRESULT CreateKeyManagerInstance(IKeyManager** out) {
  return scripted::Create<scripted::KeyManager>(__func__, out);
}
