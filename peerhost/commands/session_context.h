// All that a topic sees of its session.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "peerhost/commands/request.h"
#include "peerhost/commands/request_pairs.h"
#include "peerhost/core/loop_callbacks.h"
#include "peerhost/core/network_core.h"
#include "peerhost/include/message_types.h"

namespace p2p_test {
class P2PDownloadHub;
}

namespace transfer {

// The user who has logged in to a host.
struct NetLoginUserInfo {
  uint32_t user_id = 0;
  uint16_t client_tag = 7250;
};

// What the service has beside the core, and shares with every session. Each may be empty.
struct ServiceObjects {
  // The figures of the bandwidth tests, -1 while one has no result.
  std::function<int32_t()> upload_bandwidth = {};
  std::function<int32_t()> download_bandwidth = {};
  std::weak_ptr<p2p_test::P2PDownloadHub> p2p_test_hub = {};
  // Only where the core has a P2P object.
  std::function<void(bool)> set_low_mode = {};
  // The core tells of its tasks while a session holds what this returns.
  std::function<std::shared_ptr<void>()> subscribe_to_tasks = {};
  std::function<void(const NetLoginUserInfo&)> on_login = {};
  // For the core: every session hears what these are told.
  scoped_refptr<IHttpQualityObserver> http_observer = {};
  scoped_refptr<INatCheckObserver> nat_observer = {};
};

using OptionalMessage = std::optional<base::DictionaryValue>;

// The beginning of a message: its "type".
base::DictionaryValue NewMessage(MessageId id);
// The beginning of an answer, or none for a request without a "serialID".
OptionalMessage MakeReply(const Request& request);

// Belongs to the thread "listener". Other threads get there through ToListener.
class SessionContext {
 public:
  SessionContext(const SessionContext&) = delete;
  SessionContext& operator=(const SessionContext&) = delete;

  const NetworkCore& core() const { return core_; }
  const ServiceObjects& service() const { return service_; }
  RequestPairs& request_pairs() { return request_pairs_; }

  // Messages get their "ipcSendId" and leave in the order of the calls. Without a message,
  // or once the channel has closed, nothing is sent.
  virtual void SendCommunicationControl(OptionalMessage message) = 0;
  virtual void SendTransportControl(OptionalMessage message) = 0;
  virtual void SendCloudUploadControl(OptionalMessage message) = 0;
  virtual void SendP2PDownloadTestControl(OptionalMessage message) = 0;
  virtual void SendTransportDownDetail(const base::MD5Digest& hash, bool found,
                                       const zenmo_p2p::TaskState& state) = 0;
  // `received` is when the answer came that this one passes on.
  virtual void SendCommunicate(base::DictionaryValue message, std::string_view body,
                               base::TimeTicks received) = 0;

  // The numbered messages since the host's hello.
  virtual int32_t send_count() const = 0;
  virtual int32_t receive_count() const = 0;

  // A callback for any thread; see LoopCallbacks. `function` runs unless the session has stopped by
  // then, so it may hold a plain pointer to its topic.
  //
  //   network().ResolveHost(name, session().ToListener(base::Bind(&Topic::OnAddress, this)));
  template <class Function>
  auto ToListener(Function function) const {
    return callbacks_.Make(std::move(function));
  }

 protected:
  SessionContext(NetworkCore core, ServiceObjects service);
  ~SessionContext() = default;

  // Those of ToListener, for good.
  void DropCallbacks() { callbacks_.Drop(); }

 private:
  const NetworkCore core_;
  const ServiceObjects service_;
  RequestPairs request_pairs_;
  LoopCallbacks callbacks_;
};

}  // namespace transfer
