// The scripted P2P object.
//
// Script:   "p2pReady": true
// Notices:  "p2pReady": {}
#include "nettrans/include/nettrans.h"
#include "peerhost/testing/scripted_nettrans/notice_thread.h"
#include "peerhost/testing/scripted_nettrans/script.h"
#include "peerhost/testing/scripted_nettrans/silent_p2p.h"
#include "platform/base/native_library.h"

namespace scripted {
namespace {

class P2P : public zenmo_p2p::SilentP2P {
 public:
  bool IsReady() override { return IsSet("p2pReady"); }
  void SetReadyCallback(std::function<void()> ready) override {
    DefineNotice("p2pReady", [ready](const base::DictionaryValue&) {
      if (ready) ready();
    });
  }
};

}  // namespace
}  // namespace scripted

ZENMO_EXPORT HRESULT CreateP2PInstance(INetwork*, IKeyManager*, IP2P** out) {
  return scripted::Create<scripted::P2P>(__func__, out);
}
