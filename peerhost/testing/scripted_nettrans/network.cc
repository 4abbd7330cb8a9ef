// The scripted network object.
//
// Script:   "started": true, "alive": 2        what it answers
//           "notices": [0, 1], "again": true   statuses that it tells after the start, once or
//                                              until the stop, with "p2pReady" behind them
//           "fault": {"kind": "write"}         a crash at the start; see faults.h
// Notices:  "status": {"status": 1}
//           "reply 162": {}                    an empty one, to the observer of that command
#include <atomic>

#include "nettrans/include/nettrans.h"
#include "peerhost/testing/scripted_nettrans/faults.h"
#include "peerhost/testing/scripted_nettrans/notice_thread.h"
#include "peerhost/testing/scripted_nettrans/script.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "platform/base/encodings.h"
#include "platform/base/native_library.h"
#include "platform/base/strings.h"

namespace scripted {
namespace {

// Start calls this on its own thread, and later rounds run on the notice thread. The statuses are
// only queued here, in order: [0, 1] becomes two "status" notices with "p2pReady" behind them.
// Without the list nothing is told; an empty list gives "p2pReady" alone.
void TellStatuses() {
  const base::ListValue* statuses;
  if (!Script().GetList("notices", &statuses)) return;
  for (const base::Value& status : *statuses) {
    base::DictionaryValue values;
    values.Set("status", status);
    RaiseNotice("status", values);
  }
  RaiseNotice("p2pReady");
  // A round queues the next one instead of looping, so that a test's notices get their turn in
  // between; the stop of the thread ends the series.
  if (IsSet("again")) PostNotice(&TellStatuses, base::TimeDelta::FromMicroseconds(100));
}

class Network : public zenmo_network::SilentNetwork {
 public:
  // The P2P object and the key manager define their notices on this thread, so the network has to
  // be made before they are given callbacks.
  Network() { StartNoticeThread(); }
  ~Network() override {
    // Stop waits for the notices that are due, so "released" is logged behind them.
    Stop();
    Log("released");
  }

  void GetConfig(zenmo_network::NetworkConfig* config) override {
    config->port = 7000;
    config->flashRequest = L"policy";
  }
  bool SetConfig(const zenmo_network::NetworkConfig& config) override {
    user_id_ = config.userID;
    Log("config " + base::WideToUTF8(config.workDir) + " " + std::to_string(config.port) + " " +
        std::to_string(config.userID) + " " + base::WideToUTF8(config.flashRequest));
    return true;
  }
  void SetStatusChangedCallback(zenmo_network::StatusChangedFn fn, void* context) override {
    // The function and its context are copied, and this object isn't used; a callback set later
    // replaces them.
    DefineNotice("status", [=](const base::DictionaryValue& values) {
      fn(context, Number("status", values));
    });
  }
  bool Start() override {
    Log("start");
    // With a fault in the script this doesn't return, so no status is told.
    FaultAsScripted(Script());
    // The exchange lets only the first Start tell the statuses, even if two come at once.
    if (!told_.exchange(true)) TellStatuses();
    return true;
  }
  void Stop() override { StopNoticeThread(); }

  bool IsStarted() override { return IsSet("started"); }
  int32_t GetNetworkAliveState() override { return Number("alive"); }
  uint32_t GetLocalIP() override { return 0xC800000A; }  // 10.0.0.200
  int32_t GetLocalPort() override { return 7001; }
  uint32_t GetUserID() override { return user_id_; }
  uint64_t NewSerialID() override { return ++serial_; }

  NetworkError SendCommandWithSerial(int32_t filter_id, int32_t command_id, const void* data,
                                     int32_t length, uint64_t serial, int32_t timeout_ms,
                                     int32_t attempt_index) override {
    // The command is logged and not sent; an answer comes only from a "reply" notice. The
    // precision bounds the text, as the data needs no terminator: "key 8" comes with length 5. The
    // serial is cut to int for the format.
    Log(base::StringPrintf("command %d \"%.*s\" filter %d serial %d limit %d attempt %d",
                           command_id, length, static_cast<const char*>(data), filter_id,
                           static_cast<int>(serial), timeout_ms, attempt_index));
    return NetworkError::kOk;
  }
  void AddReplyObserver(int32_t command_id, zenmo_network::ReplyObserverFn fn,
                        void* context) override {
    // There is one observer for a command: another for the same command takes its place. The reply
    // has serial 0 and no data.
    DefineNotice("reply " + std::to_string(command_id), [=](const base::DictionaryValue&) {
      fn(context, command_id, 0, NetworkError::kOk, nullptr, 0);
    });
  }

 private:
  std::atomic<bool> told_{false};
  std::atomic<uint32_t> user_id_{0};
  std::atomic<uint64_t> serial_{0};
};

}  // namespace
}  // namespace scripted

ZENMO_EXPORT HRESULT CreateNetworkInstance(INetwork** out) {
  return scripted::Create<scripted::Network>(__func__, out);
}
