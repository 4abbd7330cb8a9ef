// A network core that answers as a test has written it down. It takes the place of
// the real one beside a copy of the service.
//
// CORE_SCRIPT holds a JSON object:
//   "results": {"CreateP2PInstance": -2147467263}   of factories; the others work
//   "started": true, "alive": 2, "p2pReady": true   what the objects answer
//   "notices": [0, 1], "again": true                statuses that a thread tells after
//                                                   the start, once or until the stop,
//                                                   with "P2P is ready" behind them
//   "fault": {"kind": "write"}                      a crash at the start; see faults.h
// What the service does with the core is appended to the file CORE_LOG, a line each.
#include <stdlib.h>

#include <atomic>
#include <fstream>
#include <mutex>
#include <thread>

#include "nettrans/include/nettrans.h"
#include "peerhost/testing/scripted_nettrans/faults.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/scripted_nettrans/silent_p2p.h"
#include "peerhost/testing/scripted_nettrans/silent_uploader.h"
#include "platform/base/encodings.h"
#include "platform/base/native_library.h"
#include "platform/base/values.h"

namespace {

// The script is parsed at the first call and kept for the life of the process, so a later change
// of the variable has no effect. Without the variable the script is an empty object, and lookups
// leave the caller's default as it is.
const base::DictionaryValue& Script() {
  static const std::unique_ptr<base::Value> script = [] {
    const char* text = getenv("CORE_SCRIPT");
    return base::JSONReader::Read(text ? text : "{}");
  }();
  return *script->AsDictionary();
}

bool IsSet(const char* key) {
  bool set = false;
  Script().GetBoolean(key, &set);
  return set;
}

// The file is opened and closed for each line, so what was logged before a scripted crash, such as
// "start", is already written. The lock keeps lines from several threads apart.
void Log(const std::string& line) {
  static std::mutex mutex;
  std::lock_guard hold(mutex);
  if (const char* path = getenv("CORE_LOG")) std::ofstream(path, std::ios::app) << line << '\n';
}

// The callback is static because the network's thread, which calls it, has no pointer to a P2P
// object.
class P2P : public zenmo_p2p::SilentP2P {
 public:
  bool IsReady() override { return IsSet("p2pReady"); }
  void SetReadyCallback(std::function<void()> ready) override {
    std::lock_guard hold(mutex);
    ready_callback = std::move(ready);
  }
  // The callback runs under the lock: once SetReadyCallback returns, the former one is no longer
  // running and won't be called again. A callback must not set another from within, as the mutex
  // isn't recursive.
  static void TellReady() {
    std::lock_guard hold(mutex);
    if (ready_callback) ready_callback();
  }

 private:
  static inline std::mutex mutex;
  static inline std::function<void()> ready_callback;
};

class Network : public zenmo_network::SilentNetwork {
 public:
  // The thread uses this object, and a std::thread that is still joinable ends the process when
  // destroyed, so it is joined first. The line "released" therefore stands behind the last notice.
  ~Network() override {
    Stop();
    Log("released");
  }

  void GetConfig(zenmo_network::NetworkConfig* config) override {
    config->port = 7000;
    config->flashRequest = L"policy";
  }
  bool SetConfig(const zenmo_network::NetworkConfig& config) override {
    Log("config " + base::WideToUTF8(config.workDir) + " " + std::to_string(config.port) + " " +
        std::to_string(config.userID) + " " + base::WideToUTF8(config.flashRequest));
    return true;
  }
  // The thread reads both fields without a lock, so they have to be set before Start.
  void SetStatusChangedCallback(zenmo_network::StatusChangedFn fn, void* context) override {
    status_changed_ = fn;
    context_ = context;
  }
  bool Start() override {
    Log("start");
    // With a fault in the script this doesn't return, and no notices are told.
    FaultAsScripted(Script());
    // A finished thread stays joinable until Stop, so a second Start before that tells nothing
    // again.
    if (!teller_.joinable()) teller_ = std::thread([this] { Tell(); });
    return true;
  }
  void Stop() override {
    // Set before the join, or a script with "again" would keep the thread looping. It is never set
    // back, so a Start after a Stop tells the notices for one round.
    stopping_ = true;
    if (teller_.joinable()) teller_.join();
  }
  bool IsStarted() override { return IsSet("started"); }
  int32_t GetNetworkAliveState() override {
    int state = 0;
    Script().GetInteger("alive", &state);
    return state;
  }
  // The first octet stands in the lowest byte: 0x0A is 10 and 0xC8 is 200.
  uint32_t GetLocalIP() override { return 0xC800000A; }  // 10.0.0.200
  int32_t GetLocalPort() override { return 7001; }

 private:
  // Without the list "notices" not even the ready callback is called; an empty list gives that
  // callback alone. The condition comes last, so one round is told even if Stop is quick.
  void Tell() {
    const base::ListValue* notices;
    if (!Script().GetList("notices", &notices)) return;
    do {
      int status;
      for (size_t i = 0; notices->GetInteger(i, &status); ++i) status_changed_(context_, status);
      P2P::TellReady();
      std::this_thread::sleep_for(std::chrono::microseconds(100));
    } while (IsSet("again") && !stopping_);
  }

  zenmo_network::StatusChangedFn status_changed_ = nullptr;
  void* context_ = nullptr;
  std::atomic<bool> stopping_{false};
  std::thread teller_;
};

class ParamsInit : public zenmo::Implements<IParamsInit> {
 public:
  void SetClientVersion(int32_t version) override { Log("version " + std::to_string(version)); }
  HRESULT SetMachineId(const char* id) override {
    Log("machine " + std::string(id));
    return S_OK;
  }
};

class KeyManager : public zenmo::Implements<IKeyManager> {
 public:
  void SetKeyRequestSender(KeyRequestSender) override {}
  void RegisterReplyReceiver(
      std::function<void(int32_t, zenmo_network::ReplyObserverFn, void*)>) override {}
  void SetKeyReceivedCallback(KeyReceivedFn) override {}
  void SetUserId(uint32_t) override {}
  void SetClientVersion(int32_t) override {}
  void SetSuspended(int32_t suspended) override { Log("suspended " + std::to_string(suspended)); }
  KeyRecord GetKeys() override { return {}; }
  std::vector<uint8_t> GetKey(int32_t) override { return {}; }
  void DeliverKeyData(int32_t, int32_t, const std::vector<uint8_t>&, int32_t) override {}
  bool GetKeyApplicant(IKeyApplicant**) override { return false; }
};

// Any result but S_OK is returned as it is, with a null pointer in place of an object. Otherwise
// Detach hands the reference to the caller, who has to release it.
template <class Object, class Interface>
HRESULT Create(const char* factory, Interface** out) {
  int result = S_OK;
  Script().GetInteger("results." + std::string(factory), &result);
  *out = result == S_OK ? zenmo::Make<Object>().Detach() : nullptr;
  return result;
}

}  // namespace

// __func__ is the name of the exported function, so that name is also the key under "results".
ZENMO_EXPORT HRESULT CreateIParamsInit(IParamsInit** out) {
  return Create<ParamsInit>(__func__, out);
}
ZENMO_EXPORT HRESULT CreateNetworkInstance(INetwork** out) {
  return Create<Network>(__func__, out);
}
ZENMO_EXPORT HRESULT CreateKeyManagerInstance(IKeyManager** out) {
  return Create<KeyManager>(__func__, out);
}
ZENMO_EXPORT HRESULT CreateP2PInstance(INetwork*, IKeyManager*, IP2P** out) {
  return Create<P2P>(__func__, out);
}
ZENMO_EXPORT HRESULT CreateUploaderInstance(INetwork*, IUploader** out) {
  return Create<zenmo_p2p::SilentUploader>(__func__, out);
}
